// How one change gets to the server: under the id of its first try, so that it counts once.
import { isTempId, isTrouble, type QueuedChange, verdict } from '#core/change'
import { kindsNamedBy } from '#core/kinds'
import type { Envelope, Id } from '#core/value'
import { isOk } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { toast } from '@/phone/feedback'
import { uploadFiles, withAddresses } from './files'
import { presentId, recordKeyOf, tempIdsIn, withId } from './ids'
import { type KnownKind, kindOf, kinds, type Reply } from './kinds'
import { inLane } from './lane'
import { namesIn, touchedBy } from './order'
import * as outbox from './outbox'
import { lossesOf } from './taken'
import { regainWholes } from './wholes'

type Answer = Envelope | false

const isToBeMade = (id: string) => outbox.changes().some(each => each.tempId === id)

/** A page may still name a record as it did before that got its id: the lists know. */
export function withKnownIds(change: QueuedChange) {
  const id = change.operation === 'create' ? undefined : presentId(change.dataType, change.data.id)
  if (id !== undefined) change = { ...change, data: { ...change.data, id } }
  for (const tempId of tempIdsIn(change)) {
    if (isToBeMade(tempId)) continue // the id that a list tells may be from a lost state, and it gets another one
    outbox.show() // lists may be a second behind
    const ids = [...kinds.values()].flatMap(kind => kind.find(tempId)?.id ?? [])
    change = withId(change, tempId, ids.find(id => !isTempId(id)) ?? tempId)
  }
  return change
}
/** The same, and asks the server: the record may have got its id in another window, or just before the app was closed. */
export async function withIds(change: QueuedChange) {
  const named = withKnownIds(change)
  if (tempIdsIn(named).every(isToBeMade)) return named
  // what it names may be of another kind: a block says on which page it stands
  for (const type of new Set([change.dataType, ...kindsNamedBy(change.dataType)])) await (await kindOf(type))?.refresh()
  return withKnownIds(named)
}

/** Sends a change, its files before it. */
export async function deliver(change: QueuedChange, options: CallOptions): Promise<Answer | 'undone'> {
  const files = await uploadFiles(change)
  if (!isOk(files)) {
    if (files) toast(files.msg)
    return files
  }
  await kindOf(change.dataType) // its store may still have to be loaded
  return post(change, options)
}

/**
 * Sends a change whose files are there. An answer that comes when the list has told of a loss may be from the lost state:
 * then it is as if nobody had answered.
 */
export async function post(change: QueuedChange, options: CallOptions): Promise<Answer | 'undone'> {
  const before = lossesOf(change.dataType)
  const about = { touches: touchedBy(change), names: namesIn(change) }
  const answer = await inLane(change, about, via => tryOnce(change, { ...options, via }))
  return lossesOf(change.dataType) === before && answer
}

/** One try. A refusal is no answer where the server may only have lost what the change builds on: it is sent again. */
async function tryOnce(change: QueuedChange, options: CallOptions): Promise<Answer | 'undone'> {
  const { id: changeId, userId: owner, dataType, operation, tempId } = change
  const data = withAddresses(dataType, change.before ? { ...change.data, before: change.before } : change.data)
  const kind = await kindOf(dataType)
  if (!kind) return { code: -1, msg: `暂不支持的数据类型: ${dataType}`, data: null }
  const headers = headersOf(change)
  const all: CallOptions = { changeId, owner, headers, isKept: true, timeout: 10_000, ...options }
  if (operation === 'delete') return kind.calls.delete(data.id as Id, all)
  if (operation !== 'create' && operation !== 'update')
    return { code: -1, msg: `不支持的操作类型: ${operation}`, data: null }
  const write = () =>
    operation === 'create' ? kind.calls.create({ ...data, tempId }, all) : kind.calls.update(data, all)
  const reply = await write()
  if (reply && reply.code === verdict.wholeless) return regainWholes(change, reply)
  return reply && operation === 'update' && isMissing(reply) ? regain(kind, change, reply, write) : reply
}
/** What the server has to know of a change beside its data. */
const headersOf = ({ timestamp, timeZone, seen, seenFields, seenParts }: QueuedChange) => ({
  'made-at': String(timestamp),
  ...(timeZone && { 'time-zone': timeZone }),
  ...(seen !== undefined && { 'seen-version': String(seen) }),
  ...(seenFields && { 'seen-fields': String(new URLSearchParams(seenFields)) }),
  ...(seenParts && { 'seen-parts': String(new URLSearchParams(seenParts)) }),
})

const isMissing = ({ code }: Envelope) => code === verdict.gone || code === verdict.homeless
/** An update found no record. The server may have lost it: then it gets that back from here, and the update `again`. */
async function regain(kind: KnownKind, change: QueuedChange, refusal: Envelope, again: () => Reply) {
  const isThere = await kind.regain(change.data.id as Id)
  if (isThere === undefined) return false // nobody answered
  if (isBehindItsOwn(change)) return 'undone'
  return isThere ? again() : refusal
}
/**
 * Whether something waits that was done to the same record before: what the server had taken and lost, or what went out
 * together with this and isn't worked through yet, its deletion say. Then this is sent once more after that.
 */
const isBehindItsOwn = (change: QueuedChange) =>
  outbox
    .changes()
    .some(
      each =>
        each.status !== 'failed' && each.timestamp < change.timestamp && recordKeyOf(each) === recordKeyOf(change),
    )

/** The server's own trouble, or a session that has ended, is no verdict on a change. */
export const isAnswered = (answer: Answer | 'undone'): answer is Envelope =>
  typeof answer === 'object' && answer.code !== 401 && !isTrouble(answer.code)
