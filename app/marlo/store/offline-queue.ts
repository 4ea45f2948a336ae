// The change queue: what people changed while the server was out of reach, until it is replayed.
import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import type { Change, DataType, QueuedChange } from '#core/change'
import { isPartial, isSameRecord, recordOf } from '#core/change'
import type { Id } from '#core/value'
import { listOf } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { withRealId } from '@/marlo/offline/temp-ids'
import { asideKey } from '@/marlo/session/device'
import { lastUser } from '@/marlo/session/session'
import { getStorageSync, setStorageSync } from './storage'
import { getDeviceId, useSyncStore } from './sync'

export { ChangeStatus, ChangeType, DataType } from '#core/change'

const pendingKey = 'tallora_pending_changes'
const failedKey = 'tallora_failed_changes'
/** Changes on their way to the server. */
const sentKey = 'tallora_sent_changes'
/** How often a refused change may be sent again by "retry all". */
const retries = 3

const read = (key: string) => listOf(getStorageSync(key)) as QueuedChange[]

/** The list with the changes that aren't in it yet. */
function including(list: QueuedChange[], changes: readonly QueuedChange[]) {
  const known = new Set(list.map(({ id }) => id))
  return [...list, ...changes.filter(({ id }) => !known.has(id))]
}

/** Keeps changes on the device while they are on their way; answers how to forget them. */
export function keepSent(changes: readonly QueuedChange[]) {
  const ids = changes.map(({ id }) => id)
  const edit = (change: (sent: QueuedChange[]) => QueuedChange[]) => {
    try {
      setStorageSync(sentKey, change(read(sentKey)))
    } catch {} // a full device sends them all the same
  }
  edit(sent => [...sent, ...changes])
  return () => edit(sent => sent.filter(({ id }) => !ids.includes(id)))
}
/** The app was closed before these were answered. They wait: the server knows by their ids which of them arrived. */
function recoverSent() {
  const sent = read(sentKey)
  if (!sent.length) return
  try {
    setStorageSync(pendingKey, including(read(pendingKey), sent.map(withRealId)))
    setStorageSync(sentKey, [])
  } catch {} // the next start tries again
}

const sizeOf = (list: readonly QueuedChange[]) => JSON.stringify(list).length * 2
function sizeText(size: number) {
  if (size < 1024) return `${size} B`
  return size < 1024 * 1024 ? `${(size / 1024).toFixed(2)} KB` : `${(size / 1024 / 1024).toFixed(2)} MB`
}
function groupBy(list: readonly QueuedChange[], field: 'dataType' | 'operation') {
  const groups: Record<string, QueuedChange[]> = {}
  for (const change of list) (groups[change[field] ?? 'unknown'] ??= []).push(change)
  return groups
}

const isHabit = (change: QueuedChange) => change.dataType === 'habit'
const summary = (changes: QueuedChange[]) => ({ count: changes.length, size: sizeText(sizeOf(changes)), changes })

export const useOfflineQueueStore = defineStore('offline-queue', {
  state: () => {
    recoverSent()
    return {
      pendingChanges: markRaw(read(pendingKey)),
      failedChanges: markRaw(read(failedKey)),
      isProcessing: false,
      lastSyncAttempt: null as string | null,
      error: null as { message: string; timestamp: string } | null,
    }
  },

  getters: {
    pendingCount: state => state.pendingChanges.length,
    failedCount: state => state.failedChanges.length,
    totalCount: state => state.pendingChanges.length + state.failedChanges.length,
    pendingSize: state => sizeText(sizeOf(state.pendingChanges)),
    failedSize: state => sizeText(sizeOf(state.failedChanges)),
    totalSize: state => sizeText(sizeOf(state.pendingChanges) + sizeOf(state.failedChanges)),
    hasPending: state => state.pendingChanges.length > 0,
    hasFailed: state => state.failedChanges.length > 0,
    isProcessingQueue: state => state.isProcessing,
    pendingByType: state => groupBy(state.pendingChanges, 'dataType'),
    pendingByOperation: state => groupBy(state.pendingChanges, 'operation'),
    oldestPendingChange: ({ pendingChanges }) =>
      pendingChanges.reduce<QueuedChange | null>(
        (oldest, change) => (oldest && oldest.createdAt <= change.createdAt ? oldest : change),
        null,
      ),
    retryableFailedChanges: state => state.failedChanges.filter(change => change.attempts < retries),
    pendingHabitChanges: state => state.pendingChanges.filter(isHabit),
    failedHabitChanges: state => state.failedChanges.filter(isHabit),
    pendingHabitCompletions: state =>
      state.pendingChanges.filter(
        change => isHabit(change) && change.operation === 'update' && change.data.complete === true,
      ),
  },

  actions: {
    /**
     * Every change of the lists. What is stored is the truth, since another window may have written it: read, changed
     * and written in one go. A device that can't store the outcome throws, and the lists stay as they were.
     */
    change(edit: (pending: QueuedChange[], failed: QueuedChange[]) => [QueuedChange[], QueuedChange[]]) {
      const before = [read(pendingKey), read(failedKey)] as const
      const [pending, failed] = edit(...before)
      if (failed !== before[1]) setStorageSync(failedKey, failed)
      if (pending !== before[0]) setStorageSync(pendingKey, pending)
      this.pendingChanges = markRaw(pending)
      this.failedChanges = markRaw(failed)
      useSyncStore().setPendingChangesCount(pending.length)
    },

    build(change: Change & Partial<QueuedChange>): QueuedChange {
      const now = new Date()
      return {
        id: newId('change_'),
        userId: lastUser() ?? null,
        timestamp: now.getTime(),
        deviceId: getDeviceId(),
        status: 'pending',
        attempts: 0,
        createdAt: now.toISOString(),
        ...change,
      }
    },
    enqueue(change: Change & Partial<QueuedChange>) {
      return this.enqueueBatch([change])[0] as QueuedChange
    },
    addOperation(change: Change & Partial<QueuedChange>) {
      return this.enqueue(change)
    },
    enqueueBatch(changes: (Change & Partial<QueuedChange>)[]) {
      const records = changes.map(this.build)
      // someone else may have signed in since the first try went out: it waits with its owner's things
      const foreign = records.find(({ userId }) => userId !== null && String(userId) !== String(lastUser()))
      if (foreign?.userId) {
        const key = asideKey(foreign.userId, pendingKey)
        setStorageSync(key, including(read(key), records))
      } else this.change((pending, failed) => [including(pending, records), failed])
      return records
    },
    dequeue() {
      return this.oldestPendingChange
    },

    /** Only this run needs to know: after a restart the change simply waits. */
    markAsSyncing(id: string) {
      const started = { status: 'syncing', syncStartedAt: new Date().toISOString() } as const
      this.pendingChanges = markRaw(
        this.pendingChanges.map(change => (change.id === id ? { ...change, ...started } : change)),
      )
    },
    markAsSynced(id: string) {
      const known = this.pendingChanges.some(change => change.id === id)
      this.change((pending, failed) => [pending.filter(change => change.id !== id), failed])
      return known
    },
    markAsFailed(id: string, error: QueuedChange['error'] = null) {
      let moved: QueuedChange | null = null
      this.change((pending, failed) => {
        const change = pending.find(each => each.id === id)
        if (!change) return [pending, failed]
        moved = {
          ...change,
          status: 'failed',
          error,
          failedAt: new Date().toISOString(),
          attempts: (change.attempts ?? 0) + 1,
        }
        return [pending.filter(each => each !== change), [...failed, moved]]
      })
      return moved as QueuedChange | null
    },

    /** A record that the server didn't take: what was done to it afterwards can't be done there either. */
    refuseRest(refused: QueuedChange, error: NonNullable<QueuedChange['error']>) {
      const isRest = (change: QueuedChange) => isSameRecord(change, refused.dataType, recordOf(refused))
      if (!this.pendingChanges.some(isRest)) return
      this.change((pending, failed) => [
        pending.filter(change => !isRest(change)),
        [...failed, ...pending.filter(isRest).map(change => ({ ...change, status: 'failed' as const, error }))],
      ])
    },
    /** What the server now holds of a record makes older refusals void. */
    forgetRefused(written: Change) {
      const isVoid = (change: QueuedChange) => isSameRecord(change, written.dataType, recordOf(written))
      if (isPartial(written) && written.operation !== 'delete') return
      if (this.failedChanges.some(isVoid)) this.change((pending, failed) => [pending, failed.filter(c => !isVoid(c))])
    },
    /** A new record that the server refused is on this device alone: what is done to it is done here. */
    joinRefused(change: QueuedChange) {
      const isSame = (other: QueuedChange) => isSameRecord(other, change.dataType, recordOf(change))
      const create = this.failedChanges.find(other => isSame(other) && other.operation === 'create')
      if (!create) return false
      const { operation, data } = change
      this.change((pending, failed) => {
        const others = failed.filter(other => !isSame(other))
        if (operation === 'delete') return [pending, others]
        if (isPartial(change))
          return [pending, [...failed, { ...change, status: 'failed', error: create.error ?? null }]]
        // mended, it goes to the server anew, with the check-ins that it got meanwhile
        const mended = { ...create, data: { ...create.data, ...data, id: undefined } }
        const again = [mended, ...failed.filter(other => isSame(other) && other.data.checkIn)]
        return [
          [...pending, ...again.map(each => ({ ...each, status: 'pending' as const, attempts: 0, error: null }))],
          others,
        ]
      })
      return true
    },

    /** Puts refused changes back, in their old order, behind what waits already. */
    retry(isMeant: (change: QueuedChange) => boolean) {
      let count = 0
      this.change((pending, failed) => {
        const retried = failed.filter(isMeant)
        count = retried.length
        const again = { status: 'pending', error: null, failedAt: null, retriedAt: new Date().toISOString() } as const
        return [[...pending, ...retried.map(change => ({ ...change, ...again }))], failed.filter(c => !isMeant(c))]
      })
      return count
    },
    retryFailed(id: string) {
      this.retry(change => change.id === id)
      return this.pendingChanges.find(change => change.id === id) ?? null
    },
    retryAllFailed() {
      return this.retry(change => change.attempts < retries)
    },
    retryFailedHabitChanges() {
      return this.retry(isHabit)
    },

    clearResolvedFailed() {
      const { failedCount } = this
      this.clearFailed()
      return failedCount
    },
    clearQueue() {
      this.change(() => [[], []])
    },
    clearPending() {
      this.change((_pending, failed) => [[], failed])
    },
    clearFailed() {
      this.change(pending => [pending, []])
    },
    clearHabitChanges() {
      this.change((pending, failed) => [pending.filter(c => !isHabit(c)), failed.filter(c => !isHabit(c))])
    },
    removeChange(id: string) {
      const { totalCount } = this
      this.change((pending, failed) => [pending.filter(c => c.id !== id), failed.filter(c => c.id !== id)])
      return this.totalCount < totalCount
    },

    /** Waiting and refused changes of one kind, the refused ones first: they are older. */
    changesOf(dataType: DataType) {
      return [...this.failedChanges, ...this.pendingChanges].filter(change => change.dataType === dataType)
    },
    isWaiting(dataType: DataType, id: Id) {
      return this.pendingChanges.some(change => isSameRecord(change, dataType, id))
    },
    isRefused(dataType: DataType, id: Id) {
      return this.failedChanges.some(change => isSameRecord(change, dataType, id))
    },

    setProcessing(processing: boolean) {
      this.isProcessing = processing
    },
    setLastSyncAttempt(time: string) {
      this.lastSyncAttempt = time
    },
    setError(error: { message: string; timestamp: string } | null) {
      this.error = error
    },
    clearError() {
      this.error = null
    },
    persistPendingChanges() {
      setStorageSync(pendingKey, this.pendingChanges)
    },
    persistFailedChanges() {
      setStorageSync(failedKey, this.failedChanges)
    },
    restoreFromStorage() {
      this.pendingChanges = markRaw(read(pendingKey))
      this.failedChanges = markRaw(read(failedKey))
      useSyncStore().setPendingChangesCount(this.pendingChanges.length)
    },
    resetState() {
      this.clearQueue()
      this.$patch({ isProcessing: false, lastSyncAttempt: null, error: null })
    },

    getQueueStats() {
      return {
        pending: {
          count: this.pendingCount,
          size: this.pendingSize,
          byType: this.pendingByType,
          byOperation: this.pendingByOperation,
        },
        failed: { count: this.failedCount, size: this.failedSize, retryable: this.retryableFailedChanges.length },
        total: { count: this.totalCount, size: this.totalSize },
        isProcessing: this.isProcessing,
        oldestChange: this.oldestPendingChange,
      }
    },
    getHabitQueueStats() {
      const { pendingHabitChanges: pending, failedHabitChanges: failed } = this
      const { count, size } = summary([...pending, ...failed])
      return { pending: summary(pending), failed: summary(failed), total: { count, size } }
    },
  },
})

export default useOfflineQueueStore
