import { verdict } from '#core/change'
import { addDays } from '#core/date'
import { trashType } from '#core/trash'
import { idOf } from '#core/value'
import { sql } from '../database'
import { due } from '../due'
import { id, list } from '../fields'
import { erase } from '../hidden'
import { kinds } from '../kinds'
import { Listing } from '../long'
import type { Owner } from '../owner'
import { trash, trashDays } from '../records'
import { missing, refuse } from '../refusal'
import { deletedTitle, restore } from '../removals'
import { routes } from '../routes'

const about = (user: Owner, entry: ReturnType<typeof trash.get>) => ({
  id: entry.id,
  dataType: entry.dataType,
  dataTitle: deletedTitle(user, entry),
  deletedAt: entry.createTime,
  expiresAt: addDays(entry.createTime.slice(0, 10), trashDays) + entry.createTime.slice(10),
})

function* aboutEach(user: Owner, entries: Iterable<ReturnType<typeof trash.get>>) {
  for (const entry of entries) yield about(user, entry)
}

/** What somebody deletes for good is gone when he is answered; what has outlived its days, a minute later. */
function* removing(user: Owner, entries: Iterable<number>) {
  yield* trash.removals(user, entries)
  yield* erase(user.db)
}
due('trash', ({ db }) => erase(db))

export default routes('/tallora/trash', {
  'GET ': {
    query: trash.asked,
    run: ({ user, query }) =>
      aboutEach(user, trash.each(user, query.dataType ? { dataType: idOf(query.dataType) } : {})),
  },
  'GET /page': {
    query: trash.asked,
    run: ({ user, query }) => {
      const { rows, total } = trash.eachOnPage(user, query)
      return new Listing({}, aboutEach(user, rows), total)
    },
  },
  /** Answers the record: its device shows it at once. */
  'POST /restore/:id': {
    query: { id },
    run({ user, query }) {
      const { dataType, recordId } = trash.first(user, query) ?? refuse(missing, verdict.gone)
      const kind = kinds.get(trashType(dataType).kind ?? String(dataType))
      const successor = kind?.successorOf(user, recordId)
      if (kind && successor) {
        // a period of the same day, say: what was written in both stands in that one
        kind.device.create(user, { ...kind.lastKnown(user, recordId) })
        trash.removeForGood(user, query.id)
      } else restore(user, query.id)
      return kind?.told(user, successor ?? recordId)
    },
  },
  'DELETE /:id': {
    query: { id },
    prepare: async ({ user, query, part, steps }) => {
      await part(() => trash.device.remove(user, query.id))
      await steps(erase(user.db))
      return () => true
    },
  },
  'DELETE /batch': {
    body: list(id, 10_000),
    prepare: async ({ user, body, steps }) => {
      await steps(removing(user, body))
      return () => true
    },
  },
  /** The server does this every day by itself; here for those who don't want to wait for it. */
  'DELETE /cleanup': {
    prepare: async ({ user, steps }) => {
      const last = addDays(user.today, -trashDays) + user.now.slice(10)
      await steps(removing(user, trash.ids(user, sql`createTime <= ${last}`)))
      return () => true
    },
  },
})
