/*
 * Keeps semesters, of which one at most is current. The routes that set a mark are made by change;
 * the rule itself sits in derive, so it belongs to the records and not to one route.
 */
import { semesterFields, takesPlace } from '#core/semester'
import { id } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const semesters = records('semester', semesterFields, {
  offline: true,
  most: 500,
  title: semester => semester.name,
  derive(user, now, before) {
    // The old mark goes before the new one counts. Derive adds no values of its own, hence the
    // empty object.
    if (takesPlace(now, before)) endCurrent(user)
    return {}
  },
})

function endCurrent(user: Owner): void {
  for (const { id } of semesters.find(user, { isCurrent: true })) semesters.update(user, id, { isCurrent: false })
}

/**
 * Makes a route that takes only an id from the caller; the values it writes are fixed here.
 */
const change = (values: Parameters<typeof semesters.device.update>[2]) => ({
  query: { id },
  run: ({ user, query }: { user: Owner; query: { id: number } }) => semesters.device.update(user, query.id, values),
})

export default routes('/tallora/semester', semesters.crud, {
  'GET /current': { run: ({ user }) => semesters.first(user, { isCurrent: true }) },
  'GET /archived': { run: ({ user }) => semesters.each(user, { isArchived: true }) },
  'GET /unarchived': { run: ({ user }) => semesters.each(user, { isArchived: false }) },
  'PUT /set-current': change({ isCurrent: true }),
  'PUT /archive': change({ isArchived: true }),
  'PUT /unarchive': change({ isArchived: false }),
})
