import { addDays } from '#core/date'
import { idOf } from '#core/value'
import { sql } from '../database'
import { id, list } from '../fields'
import type { Owner } from '../owner'
import { deletedTitle, restore, trash, trashDays } from '../records'
import { routes } from '../routes'

const about = (user: Owner, entry: ReturnType<typeof trash.get>) => ({
  id: entry.id,
  dataType: entry.dataType,
  dataTitle: deletedTitle(user, entry),
  deletedAt: entry.createTime,
  expiresAt: addDays(entry.createTime.slice(0, 10), trashDays) + entry.createTime.slice(10),
})

export default routes('/tallora/trash', {
  'GET ': {
    query: trash.asked,
    run: function* ({ user, query }) {
      for (const entry of trash.each(user, query.dataType ? { dataType: idOf(query.dataType) } : {}))
        yield about(user, entry)
    },
  },
  'GET /page': {
    query: trash.asked,
    run: ({ user, query }) => {
      const { list, total } = trash.page(user, query)
      return { list: list.map(entry => about(user, entry)), total }
    },
  },
  'POST /restore/:id': { query: { id }, run: ({ user, query }) => restore(user, query.id) },
  'DELETE /:id': { query: { id }, run: ({ user, query }) => trash.device.remove(user, query.id) },
  'DELETE /batch': {
    body: list(id, 10_000),
    prepare: async ({ user, body, steps }) => {
      await steps(body.map(id => () => trash.first(user, { id }) && trash.remove(user, id)))
      return () => true
    },
  },
  /** The server does this every day by itself; here for those who don't want to wait for it. */
  'DELETE /cleanup': {
    prepare: async ({ user, steps }) => {
      const last = addDays(user.today, -trashDays) + user.now.slice(10)
      function* drop() {
        for (const { id } of trash.each(user, sql`createTime <= ${last}`)) yield () => trash.remove(user, id)
      }
      await steps(drop())
      return () => true
    },
  },
})
