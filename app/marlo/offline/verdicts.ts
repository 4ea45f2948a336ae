// What becomes of a change when the server has answered: it was taken, it is refused, or the device mends it by itself.
import { type DataType, type QueuedChange, verdict } from '#core/change'
import { createdId, type Envelope, type Fields, type Id, textOf } from '#core/value'
import { withAddresses } from './files'
import { draftsBack } from './forms'
import { type KnownKind, kindOf, kinds } from './kinds'
import * as outbox from './outbox'
import { noteTaken } from './taken'
import { lastVersion } from './versions'

/** `queued`: kept on the device, to be sent when the server can be had. */
export type Outcome = { state: 'saved'; data: unknown } | { state: 'queued' } | { state: 'refused' }

/** The server has taken it: the queue forgets it, and its store hears of it. */
export function finish(sent: QueuedChange, reply: Envelope, isUrgent: boolean) {
  const change = { ...sent, data: withAddresses(sent.data) }
  const made = change.tempId ? createdId(reply.data) : ''
  noteTaken(change, made, { isUrgent })
  if (!change.isAgain && !change.group)
    kinds.get(change.dataType)?.saved(change, change.operation === 'create' ? made : (change.data.id as Id))
}

/** Takes back a change that was refused, or has no room here. What was written for it in a form is a draft again. */
export const drop = (id: string) =>
  outbox.edit(
    each => each.id === id,
    () => undefined,
    draftsBack(id),
  )

/** Keeps a refused change, with the reason, for the user to mend. */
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

/** It was done to somebody else's record, which is deleted or shared no more: the user can't make it anew. */
export const isLost = ({ group }: QueuedChange, { code }: Envelope) =>
  group !== undefined && (code === verdict.gone || code === verdict.homeless)

/** What the device can do about a refusal by itself; nothing, where the user has to know. */
export async function mend(change: QueuedChange, reply: Envelope): Promise<Outcome | undefined> {
  const { code } = reply
  const { dataType, operation, data } = change
  const id = data.id as Id
  const kind = await kindOf(dataType)
  // another device wrote something that this change didn't know of: that stays, and shows now
  if (code === verdict.unread) {
    drop(change.id)
    await kind?.refresh()
    return { state: 'refused' }
  }
  // the record is gone for good, but not what was written for it: that becomes a record of its own
  if (code === verdict.homeless && kind && !change.group) {
    const shown = kind.find(id) ?? (await lastVersion(dataType, id))
    const making = madeAnew(dataType, kind, { ...shown, id }, data)
    outbox.edit(
      each => each.id === change.id, // in its place: whatever was done later comes after it
      ({ before: _before, ...each }) => ({ ...each, ...making, status: 'pending' }),
    )
    return { state: 'queued' }
  }
  if (code !== verdict.gone && !isLost(change, reply)) return
  // deleted elsewhere: so it goes here, too
  noteTaken({ ...change, operation: 'delete', data: { id } }, undefined, { isTaken: operation === 'delete' })
  return operation === 'delete' ? { state: 'saved', data: true } : { state: 'refused' }
}
