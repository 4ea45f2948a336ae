import { semesterTexts } from '#core/semester'
import { day, flag, id, limited } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const semesters = records('semester', {
  name: limited(semesterTexts.name).required,
  startDate: day.named('开始日期'),
  endDate: day.named('结束日期'),
  remark: limited(semesterTexts.remark),
  isCurrent: flag.locked,
  isArchived: flag.locked,
})

const archive = (isArchived: boolean) => ({
  query: { id },
  run: ({ user, query }: { user: Owner; query: { id: number } }) => semesters.update(user, query.id, { isArchived }),
})

export default routes('/tallora/semester', semesters.crud, {
  'GET /current': { run: ({ user }) => semesters.first(user, { isCurrent: true }) },
  'GET /archived': { run: ({ user }) => semesters.each(user, { isArchived: true }) },
  'GET /unarchived': { run: ({ user }) => semesters.each(user, { isArchived: false }) },
  'PUT /set-current': {
    query: { id },
    run: ({ user, query }) => {
      const chosen = semesters.get(user, query.id)
      for (const { id } of semesters.find(user, { isCurrent: true })) semesters.update(user, id, { isCurrent: false })
      return semesters.update(user, chosen.id, { isCurrent: true })
    },
  },
  'PUT /archive': archive(true),
  'PUT /unarchive': archive(false),
})
