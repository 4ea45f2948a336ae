// The one way in which offline-first records are written: at once if the server can be had, else later, never twice.
import type { Change, QueuedChange } from '#core/change'
import { recordOf } from '#core/change'
import { tooLong } from '#core/limits'
import type { Envelope, Id } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import type { CallOptions } from '@/marlo/request'
import { queueManager } from '@/marlo/service/offline-queue-manager'
import { followUser } from '@/marlo/session/device'
import { signedInUser } from '@/marlo/session/session'
import { keepSent, useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { useOfflineQueueStore as useOperationStore } from '@/marlo/store/offlineQueue'
import { toast } from '@/phone/feedback'
import { sendChange } from './calls'
import { enqueueIfOffline } from './network'
import { withRealId } from './temp-ids'

/** `queued`: kept on the device under the id of its first try, to be sent when the server can be had. */
export type Outcome = { state: 'saved'; data: unknown } | { state: 'queued' } | { state: 'refused' }

/** One call that sends all the changes. */
type Send = (options: CallOptions) => Promise<Envelope | false>

/** Writes to one record go out one after another: an older text never lands on a newer one. */
const turns = new Map<string, Promise<unknown>>()
function inTurn<T>(records: string[], job: () => Promise<T>): Promise<T> {
  const turn = Promise.allSettled(records.map(record => turns.get(record))).then(job)
  for (const record of records) turns.set(record, turn)
  const leave = () => records.forEach(record => turns.get(record) === turn && turns.delete(record))
  turn.then(leave, leave)
  return turn
}

/** Several changes need a call that sends them together; what has to wait, waits change by change. */
export async function write(changes: Change[], send?: Send, isUncovered = false): Promise<Outcome> {
  if (followUser()) return { state: 'refused' }
  const complaint = changes.map(change => tooLong(change.dataType, change.data)).find(Boolean)
  if (complaint) {
    toast(complaint)
    return { state: 'refused' }
  }
  const queue = useOfflineQueueStore()
  const changeId = newId('change_')
  const records = changes.map((change, i) => queue.build({ ...change, id: i ? `${changeId}_${i}` : changeId }))
  const names = records.map(record => `${record.dataType} ${recordOf(record)}`)
  const isSignedIn = signedInUser() !== undefined
  const forget = isSignedIn ? keepSent(records) : undefined
  try {
    return await inTurn(names, () => attempt(records.map(withRealId), isSignedIn, isUncovered, send))
  } catch (error) {
    console.error('[离线队列] 变更无法保存在本机:', error instanceof Error ? error.name : '')
    toast('手机存储空间不足，未能保存')
    return { state: 'refused' }
  } finally {
    forget?.()
  }
}

/** What pages did to the records past their store waits in the other queue, which is sent last: here it goes ahead. */
function takeOver(changes: QueuedChange[]) {
  const operations = useOperationStore()
  operations.restoreFromStorage()
  const older = changes.flatMap(({ dataType, data }) => (data.id ? operations.changesTo(dataType, data.id as Id) : []))
  if (!older.length) return
  useOfflineQueueStore().enqueueBatch(older)
  operations.removeOperations(older.map(({ id }) => id))
}

async function attempt(
  changes: QueuedChange[],
  isSignedIn: boolean,
  isUncovered: boolean,
  send?: Send,
): Promise<Outcome> {
  const queue = useOfflineQueueStore()
  queue.restoreFromStorage()
  if (isSignedIn) takeOver(changes)
  const records = isSignedIn ? changes.filter(change => !queue.joinRefused(change)) : changes
  const enqueue = () => queue.enqueueBatch(records)
  const [first] = records
  if (!first || (isSignedIn && records.some(record => queue.isWaiting(record.dataType, recordOf(record))))) {
    enqueue()
    queueManager.processSoon()
    return { state: 'queued' }
  }
  if (isSignedIn && (await enqueueIfOffline(enqueue, first))) return { state: 'queued' }
  const options = { changeId: first.id, owner: first.userId, isKept: true, isUncovered, timeout: 10_000 }
  const reply = await (send ? send(options) : sendChange(first, options))
  if (reply && reply.code === 0) {
    records.forEach(queue.forgetRefused)
    return { state: 'saved', data: reply.data }
  }
  // no answer is no failure: the server may have the change, and will know it by its id
  if (!isSignedIn || (reply && reply.code !== 401)) return { state: 'refused' }
  enqueue()
  return { state: 'queued' }
}
