import { addDays } from '#core/date'
import { idOf } from '#core/value'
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
    run: ({ user, body }) => trash.find(user, { id: body }).every(entry => trash.remove(user, entry.id)),
  },
  /** The server does this every day by itself; here for those who don't want to wait for it. */
  'DELETE /cleanup': {
    run: ({ user }) => {
      const expired = trash
        .find(user)
        .map(about)
        .filter(({ expiresAt }) => expiresAt <= user.now)
      return expired.every(entry => trash.remove(user, entry.id))
    },
  },
})
