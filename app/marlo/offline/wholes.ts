// What is written on a page brings the page back, though it was removed for good: where the server no longer has what a
// record lies in, this device gives it back and sends the record after it.
import { type Change, type DataType, isTempId, type Layer, type QueuedChange, recordOf, verdict } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { type Envelope, type Fields, type Id, sameId } from '#core/value'
import { presentId, recordKey } from './ids'
import { type KnownKind, kindOf, kinds } from './kinds'
import * as outbox from './outbox'
import { madeAnew } from './verdicts'
import { lastVersion } from './versions'

/** What a record is a part of. */
function wholesOf(dataType: DataType, record: Fields): { type: DataType; id: Id }[] {
  const { names = {}, partOf = [] } = declaredKinds.get(dataType) ?? {}
  return partOf.flatMap(name => (record[name] ? [{ type: names[name]!, id: record[name] as Id }] : []))
}

/** The ids of a kind's records in which something lies that still waits: this device must not forget them before. */
export function stillFilled(dataType: DataType) {
  const seen = new Set<string>()
  const ids = new Set<string>()
  function lookAround(type: DataType, record: Fields) {
    for (const whole of wholesOf(type, record)) {
      const key = recordKey(whole.type, whole.id)
      if (seen.has(key)) continue
      seen.add(key)
      if (whole.type === dataType) ids.add(String(whole.id))
      lookAround(whole.type, { ...kinds.get(whole.type)?.find(whole.id) })
    }
  }
  for (const change of outbox.changes())
    if (declaredKinds.get(change.dataType)?.partOf)
      lookAround(change.dataType, { ...kinds.get(change.dataType)?.find(recordOf(change)), ...change.data })
  return ids
}

interface Missing {
  type: DataType
  kind: KnownKind
  id: Id
  held: Fields | undefined
  /** Its user has deleted it since, on this device. */
  isOwnDoing: boolean
  /** This device has made it anew already, and the server still lacks it. */
  isMade: boolean
}
const isAbout = (type: DataType, id: Id) => (change: Pick<Change, 'dataType' | 'data' | 'tempId'>) =>
  change.dataType === type && (sameId(change.data.id, id) || change.tempId === id)

/** Adds what a record lies in and the server lacks, the outermost first. Answers `false` when nobody tells. */
async function findMissing(part: QueuedChange, dataType: DataType, record: Fields, missing: Map<string, Missing>) {
  for (const { type, id } of wholesOf(dataType, record)) {
    const [key, kind] = [recordKey(type, id), await kindOf(type)]
    if (!kind || missing.has(key)) continue
    // before the list is asked for, which may say that it is gone
    const known: Fields | undefined = kind.find(id) ?? kind.findGone(id) ?? (await lastVersion(type, id))
    if (isTempId(id) && !known) continue // it was never made: the record stands beside that
    const isLater = (each: Layer) => isAbout(type, id)(each) && isAfter(each, part)
    const taken = outbox.learnt().filter(each => each.sent && isLater(each))
    const isOwnDoing = [...outbox.changes().filter(isLater), ...taken].some(({ operation }) => operation === 'delete')
    const isMade = presentId(type, id) !== undefined || taken.some(isCreation)
    const isThere = await kind.regain(id)
    if (isThere === undefined) return false
    if (isThere) continue
    if (known && !(await findMissing(part, type, known, missing))) return false
    missing.set(key, { type, kind, id, held: known && { ...known, id }, isOwnDoing, isMade })
  }
  return true
}
const isCreation = ({ operation }: Layer) => operation === 'create'
const isAfter = ({ createdAt = '' }: Layer, part: QueuedChange) => createdAt > part.createdAt

/**
 * The server refused a part, since it has no longer what that lies in. It may only have lost this, and get it back from the
 * lists here; else it is made anew. Answers `undone` when the part goes after that.
 */
export async function regainWholes(part: QueuedChange, refusal: Envelope): Promise<Envelope | false | 'undone'> {
  const { dataType, data, timestamp } = part
  const missing = new Map<string, Missing>()
  const isTold = await findMissing(part, dataType, { ...kinds.get(dataType)?.find(recordOf(part)), ...data }, missing)
  if (!isTold || !missing.size) return false
  const isWaiting = ({ type, id }: Missing) =>
    outbox.changes().some(change => isCreation(change) && isAbout(type, id)(change))
  const toMake = [...missing.values()].filter(each => !isWaiting(each))
  // what he deleted himself goes with its parts; and so does a part that the server had before
  if (toMake.some(({ isOwnDoing }) => isOwnDoing) || (toMake.length && part.isAgain))
    return { ...refusal, code: verdict.gone }
  if (toMake.some(({ held, isMade }) => !held || isMade)) return refusal
  const making = toMake.map(({ type, kind, id, held }) => madeAnew(type, kind, { ...held, id }))
  await outbox.putBack(
    making.map(change => outbox.build({ ...change, timestamp: timestamp - 0.001 })),
    [],
  )
  return 'undone'
}
