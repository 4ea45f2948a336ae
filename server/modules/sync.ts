import { declaredKinds, syncedKinds } from '#core/kinds'
import { type Fields, fieldsOf } from '#core/value'
import { sql } from '../database'
import { anything, list, oneOf, record, text } from '../fields'
import { kinds } from '../kinds'
import { summary } from '../long'
import { giveBack } from '../lost'
import type { Owner } from '../owner'
import { Refusal, refuse } from '../refusal'
import { withinRoom } from '../room'
import { routes } from '../routes'

/** The newest version of each kind that the user has anything of. */
const versionsOf = (user: Owner) =>
  summary(
    () => Object.entries(syncedKinds),
    ([type, kind]) => {
      const [record] = kinds.get(kind)?.find(user, sql`TRUE`, { order: sql`updateTime DESC`, limit: 1 }) ?? []
      return [type, record?.version] as const
    },
    newest => Object.fromEntries(newest.filter(([, version]) => version)),
  )

/** No way leads from here to another address. */
const ownCall = /^\/tallora\/(?!sync\/)[\w/-]+(\?|$)/

const write = record({
  method: oneOf('POST', 'PUT', 'DELETE'),
  url: text(2000),
  headers: anything(5000),
  body: text(1_000_000),
})

export default routes('/tallora/sync', {
  /** What waited on a phone, many writes at once; each is signed, done and answered by itself. */
  'POST /together': {
    longest: 4_000_000,
    body: list(write, 50),
    async prepare({ body, ask }) {
      const answers = await Promise.all(
        body.map(async each => {
          if (!each || !ownCall.test(each.url)) return { code: 400, msg: '服务器不认识这类数据，没有保存', data: null }
          const { headers, body: payload, ...call } = each
          return ask({ ...call, headers: fieldsOf(headers) as Record<string, string>, ...(payload && { payload }) })
        }),
      )
      return () => answers
    },
  },
  /**
   * What the device's copies hold of a state that was lost. One that is refused stops none of the others: the device hears
   * of it, and writes it as its own.
   */
  'POST /give-back': {
    longest: 4_000_000,
    body: { dataType: text(50), records: list(anything(4_000_000), 50) },
    prepare: async ({ user, body: { dataType, records }, steps }) => {
      const kind = (declaredKinds.has(dataType) && kinds.get(dataType)) || refuse('暂不支持这类数据')
      const refused: unknown[] = []
      const attempt = (record: Fields) => () => {
        try {
          user.db.transaction(() => withinRoom(user, () => giveBack(user, kind, record)))
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          refused.push(record.id)
        }
      }
      await steps(records.map(fieldsOf).map(attempt))
      return () => ({ refused })
    },
  },
  'GET /ping': { run: ({ user }) => ({ time: user.now }) },
  'GET /version': { run: ({ user }) => versionsOf(user) },
})
