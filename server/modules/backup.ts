// What belongs to a backup, and how that comes back: what its user no longer has and, if he wants that, what he has
// changed since.
import { mostTogether } from '#core/backup'
import { type Fields, fieldsOf } from '#core/value'
import { sql } from '../database'
import { anything, flag, id, list, text } from '../fields'
import { dropUploads, files, ownFile, saveUploads, uploadIn } from '../files'
import { erase } from '../hidden'
import { type AnyRecords, kinds } from '../kinds'
import type { Owner } from '../owner'
import { Refusal, refuse } from '../refusal'
import { isKept, namesIn, restorer } from '../restorer'
import { withinRoom } from '../room'
import { routes } from '../routes'

/** Its records tell in a text which others they mean. */
const isLoose = ({ fields }: AnyRecords) => Object.values(fields).some(({ namesRecords }) => namesRecords)

/** What a backup holds, in the order in which it comes back: each kind stands behind those that its records name. */
function keptKinds() {
  const kept = [...kinds.values()].filter(({ kind }) => isKept(kind))
  const namedBy = (kind: AnyRecords) => namesIn(kind).flatMap(({ named }) => kept.filter(other => other.kind === named))
  const [loose, others] = [kept.filter(isLoose), kept.filter(kind => !isLoose(kind) && !namedBy(kind).some(isLoose))]
  const ordered = new Set<AnyRecords>()
  const underway = new Set<AnyRecords>()
  function place(kind: AnyRecords) {
    if (underway.has(kind)) return
    underway.add(kind)
    namedBy(kind).forEach(place)
    ordered.add(kind)
  }
  for (const each of [others, loose, kept]) each.forEach(place)
  return [...ordered]
}

const dataType = text(50)
const kindFor = (name: string) => (isKept(name) && kinds.get(name)) || refuse('暂不支持恢复这类数据')

function* newest(kind: AnyRecords, user: Owner, before: number) {
  let count = 0
  for (const record of kind.each(user, sql`id < ${before}`, { order: sql`id DESC` })) {
    yield record
    if (++count === mostTogether) return
  }
}

export default routes('/tallora/backup', {
  /** `room` tells how many more of a kind one may own. */
  'GET /kinds': {
    *run({ user }) {
      for (const kind of keptKinds())
        yield { dataType: kind.kind, label: kind.backupLabel, room: Math.max(0, kind.most - kind.count(user)) }
    },
  },
  'GET /list': {
    query: { dataType, before: id },
    run({ user, query: { dataType, before } }) {
      const kind = kindFor(dataType)
      kind.makeFirst(user)
      return newest(kind, user, before || Number.MAX_SAFE_INTEGER)
    },
  },
  /** A picture that the settings name: the user's own address of it. */
  'POST /file': {
    body: { address: text(500) },
    prepare: async call => {
      const { address } = call.body
      const own = await call.part(() => (address.match(uploadIn)?.[0] === address ? ownFile(call, address) : address))
      await saveUploads(call.dataDir)
      return () => own
    },
  },
  /** One that is refused, or finds no room, stops none of the others. Their own fields say how long they may be. */
  'POST /restore': {
    longest: 4_000_000,
    body: {
      dataType,
      account: text(50).or(null),
      records: list(anything(4_000_000), 50).named('记录'),
      /** Also those that the user has changed since: without it they are told. */
      isOver: flag,
    },
    prepare: async call => {
      const { user, dataDir, steps } = call
      const { dataType, account, records, isOver } = call.body
      const kind = kindFor(dataType)
      await steps(erase(user.db)) // what comes back may take the place of what was deleted for good
      const refused: { id: unknown; msg: string }[] = []
      const lost: { title: string; msg: string }[] = []
      const differing: unknown[] = []
      let restored = 0
      const attempt = (record: Fields) => () => {
        const copies = new Set<string>()
        /** A record may name one twice, a diary its recording say. */
        const without = new Map<string, string>()
        const toOwn = (address: string) => {
          try {
            const own = ownFile(call, address)
            copies.add(own)
            return own
          } catch (error) {
            if (!(error instanceof Refusal)) throw error
            without.set(address, error.message)
            return address
          }
        }
        try {
          const bring = () => restorer(call, account, toOwn)(kind, record, isOver)
          const outcome = user.db.transaction(() => withinRoom(user, bring))
          if (outcome.isRestored) restored++
          if (outcome.differs) differing.push(record.id)
          const title = without.size ? kind.titleOf({ ...kind.get(user, outcome.id) }) : ''
          lost.push(...[...without.values()].map(msg => ({ title, msg })))
        } catch (error) {
          dropUploads(
            dataDir,
            [...copies].filter(address => !files.first(user, { address })),
          )
          if (!(error instanceof Refusal)) throw error
          refused.push({ id: record.id, msg: error.message })
        }
      }
      await steps(records.map(fieldsOf).map(attempt))
      await saveUploads(dataDir)
      return () => ({ restored, refused, differing, lost })
    },
  },
})
