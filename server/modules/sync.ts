import { withMade } from '#core/change'
import { declaredKinds, syncedKinds } from '#core/kinds'
import { createdId, type Envelope, type Fields, fieldsOf, type Id, isOk, parseJson } from '#core/value'
import { sql } from '../database'
import { anything, list, oneOf, record, text, whole } from '../fields'
import { kinds } from '../kinds'
import { summary } from '../long'
import { giveBack } from '../lost'
import type { Owner } from '../owner'
import { Refusal, refuse } from '../refusal'
import { outcomesOf } from '../repeats'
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

const mostTogether = 200
const write = record({
  method: oneOf('POST', 'PUT', 'DELETE'),
  url: text(2000),
  headers: anything(5000),
  body: text(1_000_000),
  makes: text(100),
  after: list(whole, mostTogether),
})
type Write = NonNullable<ReturnType<typeof write.read>>

/** A later call of a parcel names what an earlier one has made as its device did when both were written. */
function withIds({ url, body }: Write, made: ReadonlyMap<unknown, Id>) {
  const [path = '', query = ''] = url.split('?')
  const known = [...new URLSearchParams(query)].map(([name, value]) => [name, String(made.get(value) ?? value)])
  const isNaming = made.size > 0 && body.includes('"temp_')
  return {
    url: query ? `${path}?${new URLSearchParams(known)}` : path,
    ...(body && { payload: isNaming ? JSON.stringify(withMade(fieldsOf(parseJson(body)), made)) : body }),
  }
}

export default routes('/tallora/sync', {
  /** What waited on a phone: many writes, which are done in their order; each is signed, done and answered by itself. */
  'POST /together': {
    longest: 4_000_000,
    body: list(write, mostTogether),
    async prepare({ body, ask }) {
      const answers: unknown[] = []
      const made = new Map<unknown, Id>()
      for (const each of body) {
        const isReady = each?.after.every(place => isOk(answers[place] as Envelope))
        if (isReady === false) answers.push(null)
        else if (!each || !ownCall.test(each.url))
          answers.push({ code: 400, msg: '服务器不认识这类数据，没有保存', data: null })
        else {
          const { method, headers, makes } = each
          const call = { method, headers: fieldsOf(headers) as Record<string, string>, ...withIds(each, made) }
          const answer = (await ask(call)) as Envelope
          answers.push(answer)
          const id = makes && isOk(answer) && createdId(answer.data)
          if (id) made.set(makes, id)
        }
      }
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
  /** By the ids of writes; one that isn't named in the answer wasn't taken, or not yet. */
  'GET /outcomes': { query: { ids: list(text(200), 50) }, run: ({ user, query }) => outcomesOf(user, query.ids) },
  'GET /ping': { run: ({ user }) => ({ time: user.now }) },
  'GET /version': { run: ({ user }) => versionsOf(user) },
})
