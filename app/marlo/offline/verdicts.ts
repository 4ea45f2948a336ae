// What becomes of a change when the server has answered: it was taken, it is refused, or the device mends it by itself.
import { bringsBack, type DataType, isTempId, type QueuedChange, verdict } from '#core/change'
import { declaredKinds, isByHand, partsOf } from '#core/kinds'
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
export async function finish(sent: QueuedChange, reply: Envelope, { isUrgent = true } = {}) {
  const change = { ...sent, data: withAddresses(sent.dataType, sent.data) }
  const made = change.tempId ? createdId(reply.data) : ''
  if (!made) await makeAlone(change)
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

/**
 * The change that makes a record once more which the server no longer has. Its temporary id follows from the record: so two
 * devices that do this make but one.
 */
export const madeAnew = (dataType: DataType, kind: KnownKind, record: Fields & { id: Id }, changes: Fields = {}) => ({
  dataType,
  operation: 'create' as const,
  data: { ...kind.payload(record), ...changes, id: record.id },
  tempId: textOf(record.tempId) || `temp_${dataType}_${record.id}`,
})

/**
 * It was done to somebody else's record, which is deleted, shared no more or only to be looked at: nothing that the user does
 * there would mend it.
 */
export const isWithdrawn = ({ group }: QueuedChange, { code }: Envelope) =>
  group !== undefined && (code === verdict.gone || code === verdict.homeless || code === verdict.forbidden)

/**
 * A ticked task was to make the next one, and made none: it was deleted elsewhere, say, or repeats no more. If something was
 * written in that next one here, it becomes a task of its own, before all that was done to it.
 */
export async function makeAlone({ dataType, operation, tempId, timestamp, group }: QueuedChange) {
  if (operation === 'create' || group || !tempId) return
  const isText = (each: QueuedChange) => bringsBack(each, { isByHand: field => isByHand(dataType, field) })
  const text = outbox.changes().find(each => each.data.id === tempId && isText(each))
  const [kind, record] = [await kindOf(dataType), text?.former]
  if (!kind || !record) return
  const { id: _id, ...data } = { ...kind.payload(record), ...declaredKinds.get(dataType)?.alone }
  await outbox.putBack([outbox.build({ dataType, operation: 'create', data, tempId, timestamp })], [])
}

/** What the device can do about a refusal by itself; nothing, where the user has to know. */
export async function mend(change: QueuedChange, reply: Envelope): Promise<Outcome | undefined> {
  const { dataType, data } = change
  const id = data.id as Id
  const kind = await kindOf(dataType)
  // he deletes a page on which another device has just written: the page stays, and shows with that
  if (reply.code === verdict.unread) {
    drop(change.id)
    await Promise.all([dataType, ...partsOf(dataType)].map(type => kinds.get(type)?.refresh()))
    return { state: 'refused' }
  }
  // he wrote in a note that is in no trash any more: what he wrote becomes a note of its own
  if (reply.code === verdict.homeless && kind && !change.group) {
    const { former } = change
    const shown = kind.find(id) ?? former ?? (await lastVersion(dataType, id))
    // the next of a task whose tick was taken back elsewhere: that one has the rule again
    const alone = isTempId(former?.id) ? declaredKinds.get(dataType)?.alone : {}
    sendInstead(change, madeAnew(dataType, kind, { ...shown, id }, { ...alone, ...data }))
    return { state: 'queued' }
  }
  // he ticked a task of his team, and is a viewer there by now: it shows again as the others have it
  if (reply.code === verdict.forbidden && isWithdrawn(change, reply)) {
    drop(change.id)
    return { state: 'refused' }
  }
  // he ticked or deleted a task that was deleted elsewhere: it goes here, too
  if (reply.code !== verdict.gone && !isWithdrawn(change, reply)) return undefined
  await makeAlone(change)
  return deleteHere(change)
}
/** It keeps its place: whatever was done later comes after it. */
function sendInstead({ id }: QueuedChange, making: ReturnType<typeof madeAnew>) {
  outbox.edit(
    each => each.id === id,
    ({ before: _before, ...each }) => ({ ...each, ...making, status: 'pending' }),
  )
}
/** For who wanted to delete the record himself, that is a success. */
function deleteHere(change: QueuedChange): Outcome {
  const isWanted = change.operation === 'delete'
  noteTaken({ ...change, operation: 'delete', data: { id: change.data.id } }, undefined, { isTaken: isWanted })
  return isWanted ? { state: 'saved', data: true } : { state: 'refused' }
}
