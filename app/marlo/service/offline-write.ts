// The one way in which offline-first records are written: at once if the server can be had, else later, never twice.
import type { Change } from '#core/change'
import { recordOf } from '#core/change'
import { tooLong } from '#core/limits'
import type { Envelope, Id } from '#core/value'
import { followAccount } from '@/marlo/helper/account'
import { newId } from '@/marlo/helper/ids'
import { lastUser, signedInUser } from '@/marlo/helper/session'
import type { CallOptions } from '@/marlo/request'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { toast } from '@/phone/feedback'
import { enqueueIfOffline } from './hand-off'
import { queueManager } from './offline-queue-manager'
import { realId } from './temp-ids'
import { sendChange } from './writes'

/** `queued`: kept on the device under the id of its first try, to be sent when the server can be had. */
export type Outcome = { state: 'saved'; data: unknown } | { state: 'queued' } | { state: 'refused' }

type Send = (options: CallOptions) => Promise<Envelope | false>

/** Writes to one record go out one after another: an older text never lands on a newer one. */
const turns = new Map<string, Promise<unknown>>()
function inTurn<T>(record: string, job: () => Promise<T>): Promise<T> {
  const turn = (turns.get(record) ?? Promise.resolve()).then(job, job)
  turns.set(record, turn)
  void turn.finally(() => turns.get(record) === turn && turns.delete(record)).catch(() => {})
  return turn
}

export const write = (change: Change) =>
  inTurn(`${change.dataType} ${recordOf(change)}`, () =>
    writeAll([change], options => sendChange(known(change), options)),
  )

/** A page may still know a record by the id that it had before the server knew it. */
const known = (change: Change): Change =>
  change.data.id === undefined ? change : { ...change, data: { ...change.data, id: realId(change.data.id as Id) } }

/** Several changes that one call can send; what has to wait, waits change by change. */
export async function writeAll(changes: Change[], send: Send): Promise<Outcome> {
  if (followAccount()) return { state: 'refused' }
  const queue = useOfflineQueueStore()
  const changeId = newId('change_')
  const userId = lastUser() ?? null
  const records = changes.map((change, i) => ({ ...known(change), id: i ? `${changeId}_${i}` : changeId, userId }))
  const enqueue = () => queue.enqueueBatch(records)
  const isSignedIn = signedInUser() !== undefined
  const complaint = changes.map(change => tooLong(change.dataType, change.data)).find(Boolean)
  if (complaint) {
    toast(complaint)
    return { state: 'refused' }
  }
  try {
    queue.restoreFromStorage()
    if (isSignedIn && records.some(record => queue.isWaiting(record.dataType, recordOf(record)))) {
      enqueue()
      queueManager.processSoon()
      return { state: 'queued' }
    }
    if (isSignedIn && records[0] && (await enqueueIfOffline(enqueue, records[0]))) return { state: 'queued' }
    const reply = await send({ changeId, isKept: true, timeout: 10_000 })
    if (reply && reply.code === 0) {
      records.forEach(queue.forgetRefused)
      return { state: 'saved', data: reply.data }
    }
    // no answer is no failure: the server may have the change, and will know it by its id
    if (!isSignedIn || (reply && reply.code !== 401)) return { state: 'refused' }
    enqueue()
    return { state: 'queued' }
  } catch (error) {
    console.error('[离线队列] 变更无法保存在本机:', error instanceof Error ? error.name : '')
    toast('手机存储空间不足，未能保存')
    return { state: 'refused' }
  }
}
