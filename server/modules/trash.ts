import { addDays } from '#core/date'
import { idOf } from '#core/value'
import { sql } from '../database'
import { id, list } from '../fields'
import { restore, trash, trashDays } from '../records'
import { routes } from '../routes'

const about = ({ id, dataType, dataTitle, createTime }: ReturnType<typeof trash.get>) => ({
  id,
  dataType,
  dataTitle,
  deletedAt: createTime,
  expiresAt: addDays(createTime.slice(0, 10), trashDays) + createTime.slice(10),
})

export default routes('/tallora/trash', {
  'GET ': {
    query: trash.asked,
    run: function* ({ user, query }) {
      for (const entry of trash.each(user, query.dataType ? { dataType: idOf(query.dataType) } : {})) yield about(entry)
    },
  },
  'GET /page': {
    query: trash.asked,
    run: ({ user, query }) => {
      const { list, total } = trash.page(user, query)
      return { list: list.map(about), total }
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
