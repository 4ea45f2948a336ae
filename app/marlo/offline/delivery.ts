// How one change gets to the server, under the id of its first try, so that it counts once; and what its answer means.
import { type Change, isTempId, type QueuedChange, recordOf, verdict } from '#core/change'
import type { Envelope, Id } from '#core/value'
import { createdId, idOf, isOk } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import type { CallOptions } from '@/marlo/request'
import { toast } from '@/phone/feedback'
import { uploadFiles, withAddresses } from './files'
import { kindOf, kinds } from './kinds'
import * as outbox from './outbox'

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

export async function post(change: QueuedChange, options: CallOptions): Promise<Answer> {
  const { id: changeId, userId: owner, dataType, operation, tempId } = change
  const files = await uploadFiles(change)
  if (!isOk(files)) {
    if (files && !options.silent) toast(files.msg)
    return files
  }
  const data = withAddresses(change.data)
  const calls = (await kindOf(dataType))?.calls
  if (!calls) return { code: -1, msg: `暂不支持的数据类型: ${dataType}`, data: null }
  const headers = {
    'made-at': String(change.timestamp),
    ...(change.timeZone && { 'time-zone': change.timeZone }),
    ...(change.seen !== undefined && { 'seen-version': String(change.seen) }),
    ...(change.seenFields && { 'seen-fields': String(new URLSearchParams(change.seenFields)) }),
  }
  const all: CallOptions = { changeId, owner, headers, isKept: true, timeout: 10_000, ...options }
  if (operation === 'delete') return calls.delete(data.id as Id, all)
  if (operation === 'create') return calls.create({ ...data, tempId }, all)
  if (operation === 'update') return calls.update(data, all)
  return { code: -1, msg: `不支持的操作类型: ${operation}`, data: null }
}

/** The server's own trouble, or a session that has ended, is no verdict on a change. */
export const isAnswered = (answer: Answer): answer is Envelope =>
  answer !== false && answer.code !== 401 && answer.code !== 429 && !(answer.code >= 500 && answer.code < 600)

export function settle(sent: QueuedChange, reply: Envelope, isUrgent: boolean) {
  const change = { ...sent, data: withAddresses(sent.data) }
  const made = change.tempId ? createdId(reply.data) : ''
  outbox.settle(change, made, isUrgent)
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

/** What the device can do about a refusal by itself; nothing, where the user has to know. */
export async function mend(change: QueuedChange, { code }: Envelope): Promise<Outcome | undefined> {
  const { dataType, operation, data } = change
  const kind = await kindOf(dataType)
  if (code === verdict.unread) {
    drop(change.id)
    await kind?.refresh()
    return { state: 'refused' }
  }
  if (code === verdict.homeless && kind) {
    const { id: _id, ...whole } = { ...kind.payload({ ...kind.find(data.id as Id) }), ...data }
    outbox.add(outbox.build({ dataType, operation: 'create', data: whole, tempId: newId('temp_') }))
  } else if (code !== verdict.gone) return
  outbox.settle({ ...change, operation: 'delete', data: { id: data.id } })
  if (code === verdict.homeless) return { state: 'queued' }
  return operation === 'delete' ? { state: 'saved', data: true } : { state: 'refused' }
}
