// How one change gets to the server, under the id of its first try, so that it counts once; and what its answer means.
import { type Change, type DataType, isTempId, isTrouble, type QueuedChange, recordOf, verdict } from '#core/change'
import type { Envelope, Fields, Id } from '#core/value'
import { createdId, idOf, isOk, sameId, textOf } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { toast } from '@/phone/feedback'
import { uploadFiles, withAddresses } from './files'
import { type KnownKind, kindOf, kinds } from './kinds'
import * as outbox from './outbox'
import { lastVersion } from './versions'

/** `queued`: kept on the device, to be sent when the server can be had. */
export type Outcome = { state: 'saved'; data: unknown } | { state: 'queued' } | { state: 'refused' }
type Answer = Envelope | false

export const nameOf = (change: Change, id = recordOf(change)) => (isTempId(id) ? id : `${change.dataType} ${id}`)
/** The records that a change touches: its own and, where it makes or takes away another beside that, `next`. */
export const touchedBy = (change: Change) => {
  const next = idOf(change.data.next)
  return [nameOf(change), ...(next ? [nameOf(change, String(next))] : [])]
}
/** Those, and the ones still to be made that it names. */
export const namesIn = (change: Change) => [...touchedBy(change), ...outbox.tempIdsIn(change)]

/** Changes of one record go in order, and none goes before a record that it names is made. */
const underway = new Map<string, Promise<unknown>>()
export function inTurn<T>(change: Change, job: () => Promise<T>): Promise<T> {
  const names = namesIn(change)
  const turn = Promise.allSettled(names.map(name => underway.get(name))).then(job)
  const touched = touchedBy(change)
  for (const name of touched) underway.set(name, turn)
  const leave = () => {
    for (const name of touched) if (underway.get(name) === turn) underway.delete(name)
  }
  turn.then(leave, leave)
  return turn
}

/** A page may still name a record as it did before that got its id: the lists know. */
export function withKnownIds(change: QueuedChange) {
  const id = change.operation === 'create' ? undefined : outbox.presentId(change.dataType, change.data.id)
  if (id !== undefined) change = { ...change, data: { ...change.data, id } }
  for (const tempId of outbox.tempIdsIn(change)) {
    outbox.show()
    const ids = [...kinds.values()].flatMap(kind => kind.find(tempId)?.id ?? [])
    change = outbox.withId(change, tempId, ids.find(id => !isTempId(id)) ?? tempId)
  }
  return change
}
/** The record may also have got it in another window, or just before the app was closed. */
export async function withIds(change: QueuedChange) {
  const named = withKnownIds(change)
  if (!outbox.tempIdsIn(named).length) return named
  const kind = await kindOf(change.dataType)
  // what it names may be of another kind: a block says on which page it stands
  for (const type of new Set([change.dataType, ...(kind?.named ?? [])])) await (await kindOf(type))?.refresh()
  return withKnownIds(named)
}

/** An answer that comes when the list has told of a loss may be from the lost state: then it is as if nobody had answered. */
export async function post(change: QueuedChange, options: CallOptions): Promise<Answer> {
  const before = outbox.lossesOf(change.dataType)
  const answer = await send(change, options)
  return outbox.lossesOf(change.dataType) === before && answer
}

async function send(change: QueuedChange, options: CallOptions): Promise<Answer> {
  const { id: changeId, userId: owner, dataType, operation, tempId } = change
  const files = await uploadFiles(change)
  if (!isOk(files)) {
    if (files && !options.silent) toast(files.msg)
    return files
  }
  const data = withAddresses(change.before ? { ...change.data, before: change.before } : change.data)
  const kind = await kindOf(dataType)
  if (!kind) return { code: -1, msg: `暂不支持的数据类型: ${dataType}`, data: null }
  const headers = {
    'made-at': String(change.timestamp),
    ...(change.timeZone && { 'time-zone': change.timeZone }),
    ...(change.seen !== undefined && { 'seen-version': String(change.seen) }),
    ...(change.seenFields && { 'seen-fields': String(new URLSearchParams(change.seenFields)) }),
  }
  const all: CallOptions = { changeId, owner, headers, isKept: true, timeout: 10_000, ...options }
  if (operation === 'delete') return kind.calls.delete(data.id as Id, all)
  if (operation === 'create') {
    const reply = await kind.calls.create({ ...data, tempId }, all)
    const isRefused = reply && reply.code === verdict.gone
    return isRefused && (await regainsWhole(change, kind)) ? false : reply
  }
  if (operation !== 'update') return { code: -1, msg: `不支持的操作类型: ${operation}`, data: null }
  const reply = await kind.calls.update(data, all)
  if (!reply || !isMissing(reply)) return reply
  // the server may have lost the record, and gets it back from here
  const isThere = await kind.regain(data.id as Id)
  // what it had taken and lost is sent once more, and goes before this
  const isAhead = (each: QueuedChange) =>
    each.status !== 'failed' && each.timestamp < change.timestamp && nameOf(each) === nameOf(change)
  if (isThere === undefined || outbox.changes().some(isAhead)) return false
  return isThere ? kind.calls.update(data, all) : reply
}

/** Whether the server may have lost what this is a part of, and gets it back from here. */
async function regainsWhole(change: QueuedChange, { named }: KnownKind) {
  const losses = () => String(named.map(outbox.lossesOf))
  const before = losses()
  for (const type of named) if (!(await (await kindOf(type))?.refresh())) return true
  const isWhole = ({ id, operation, data }: QueuedChange) =>
    id !== change.id &&
    operation === 'create' &&
    data.id &&
    Object.values(change.data).some(one => sameId(one, data.id))
  return losses() !== before || outbox.changes().some(isWhole)
}
const isMissing = ({ code }: Envelope) => code === verdict.gone || code === verdict.homeless

/** The server's own trouble, or a session that has ended, is no verdict on a change. */
export const isAnswered = (answer: Answer): answer is Envelope =>
  answer !== false && answer.code !== 401 && !isTrouble(answer.code)

export function settle(sent: QueuedChange, reply: Envelope, isUrgent: boolean) {
  const change = { ...sent, data: withAddresses(sent.data) }
  const made = change.tempId ? createdId(reply.data) : ''
  outbox.settle(change, made, { isUrgent })
  if (!change.isAgain)
    kinds.get(change.dataType)?.saved(change, change.operation === 'create' ? made : (change.data.id as Id))
}

export const drop = (id: string) =>
  outbox.edit(
    each => each.id === id,
    () => undefined,
  )

/** It stays to be seen and mended, with the reason. */
export function keepRefused({ id }: QueuedChange, { msg }: Envelope) {
  const error = { message: msg || '同步失败', shouldRetry: false }
  const refused = { status: 'failed', error, failedAt: new Date().toISOString() } as const
  outbox.edit(
    each => each.id === id,
    each => ({ ...each, ...refused, attempts: each.attempts + 1 }),
  )
}

/** Makes a record that the server no longer has. Another device, which writes to it too, calls it by the same names. */
export const madeAnew = (dataType: DataType, kind: KnownKind, record: Fields & { id: Id }, changes: Fields = {}) => ({
  dataType,
  operation: 'create' as const,
  data: { ...kind.payload(record), ...changes, id: record.id },
  tempId: textOf(record.tempId) || `temp_${dataType}_${record.id}`,
})

/** What the device can do about a refusal by itself; nothing, where the user has to know. */
export async function mend(change: QueuedChange, { code }: Envelope): Promise<Outcome | undefined> {
  const { dataType, operation, data } = change
  const id = data.id as Id
  const kind = await kindOf(dataType)
  if (code === verdict.unread) {
    drop(change.id)
    await kind?.refresh()
    return { state: 'refused' }
  }
  if (code === verdict.homeless && kind) {
    const shown = kind.find(id) ?? (await lastVersion(dataType, id))
    const making = madeAnew(dataType, kind, { ...shown, id }, data)
    outbox.edit(
      each => each.id === change.id, // in its place: whatever was done later comes after it
      ({ before: _before, ...each }) => ({ ...each, ...making, status: 'pending' }),
    )
    return { state: 'queued' }
  }
  if (code !== verdict.gone) return
  outbox.settle({ ...change, operation: 'delete', data: { id } }, undefined, { isTaken: operation === 'delete' })
  return operation === 'delete' ? { state: 'saved', data: true } : { state: 'refused' }
}
