// The waiting changes themselves: `resetState` here DELETES all that the user wrote and the server hasn't got yet. The store
// of the same name in `offlineQueue.ts` only describes them as requests. They are kept and sent in `offline/`.
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Change, QueuedChange } from '#core/change'
import * as outbox from '@/marlo/offline/outbox'

export { ChangeStatus, ChangeType } from '#core/change'

/** How often a refused change may be sent again by "retry all". */
const retries = 3

/**
 * An estimate of two bytes for each UTF-16 unit of the JSON text. An empty list is "[]" and so
 * counts as 4 bytes, not 0.
 */
const sizeOf = (list: readonly QueuedChange[]) => JSON.stringify(list).length * 2
/**
 * Steps are of 1024: 1023 gives "1023 B", 1536 gives "1.50 KB" and 1572864 gives "1.50 MB". There
 * is no larger unit than MB.
 */
function sizeText(size: number) {
  if (size < 1024) return `${size} B`
  return size < 1024 * 1024 ? `${(size / 1024).toFixed(2)} KB` : `${(size / 1024 / 1024).toFixed(2)} MB`
}
function groupBy(list: readonly QueuedChange[], field: 'dataType' | 'operation') {
  const groups: Record<string, QueuedChange[]> = {}
  // Changes keep their order within a group, and one without the field goes under 'unknown'.
  for (const change of list) (groups[change[field] ?? 'unknown'] ??= []).push(change)
  return groups
}
const isHabit = (change: QueuedChange) => change.dataType === 'habit'
const isFailed = (change: QueuedChange) => change.status === 'failed'
/**
 * Whatever hasn't failed is pending, so a change that is being sent ('syncing') still counts here.
 * Each change is thus in exactly one of the two lists, and the total is their sum.
 */
const isPending = (change: QueuedChange) => !isFailed(change)
/**
 * The changes are handed out along with their count and size, not copied.
 */
const summary = (changes: QueuedChange[]) => ({ count: changes.length, size: sizeText(sizeOf(changes)), changes })

export const useOfflineQueueStore = defineStore('offline-queue', () => {
  const pendingChanges = computed(() => outbox.shown.value.changes.filter(isPending))
  const failedChanges = computed(() => outbox.shown.value.changes.filter(isFailed))
  const pendingCount = computed(() => pendingChanges.value.length)
  const failedCount = computed(() => failedChanges.value.length)
  const totalCount = computed(() => pendingCount.value + failedCount.value)
  const pendingSize = computed(() => sizeText(sizeOf(pendingChanges.value)))
  const failedSize = computed(() => sizeText(sizeOf(failedChanges.value)))
  const totalSize = computed(() => sizeText(sizeOf(pendingChanges.value) + sizeOf(failedChanges.value)))
  const pendingByType = computed(() => groupBy(pendingChanges.value, 'dataType'))
  const pendingByOperation = computed(() => groupBy(pendingChanges.value, 'operation'))
  // The first in the outbox's order; no dates are compared.
  const oldestPendingChange = computed(() => pendingChanges.value[0] ?? null)
  const retryableFailedChanges = computed(() => failedChanges.value.filter(change => change.attempts < retries))

  const isProcessing = ref(false)
  const lastSyncAttempt = ref<string | null>(null)
  const error = ref<{ message: string; timestamp: string } | null>(null)

  // All records are built before the first is added, and they go to the outbox in a single call.
  // The caller gets the built records, in the order of what was passed in.
  function enqueueBatch(changes: (Change & Partial<QueuedChange>)[]) {
    const records = changes.map(outbox.build)
    outbox.add(...records)
    return records
  }
  const enqueue = (change: Change & Partial<QueuedChange>) => enqueueBatch([change])[0] as QueuedChange

  // For `outbox.edit`, `undefined` in place of a change means that it goes. The result is the
  // difference in length: five before and three after gives 2. The clearing actions return this
  // number, while those for one id turn it into a yes or no.
  function remove(isMeant: (change: QueuedChange) => boolean) {
    const count = outbox.changes().length
    outbox.edit(isMeant, () => undefined)
    return count - outbox.changes().length
  }
  // The fields are laid over the change and the others stay; an id that matches nothing alters
  // nothing.
  const mark = (id: string, fields: Partial<QueuedChange>) =>
    outbox.edit(
      change => change.id === id,
      change => ({ ...change, ...fields }),
    )
  function markAsFailed(id: string, reason: QueuedChange['error'] = null) {
    // Only looked for among the pending ones: a change that has already failed gives `null`, and
    // its attempts aren't counted a second time.
    const change = pendingChanges.value.find(each => each.id === id)
    if (!change) return null
    const failedAt = new Date().toISOString()
    // This is where attempts are counted. A change with 2 gets 3 here, and then `retryAllFailed`
    // passes it over, as 3 isn't below `retries`.
    mark(id, { status: 'failed', error: reason, failedAt, attempts: change.attempts + 1 })
    return failedChanges.value.find(each => each.id === id) ?? null
  }
  /** Refused changes wait again. */
  function retry(isMeant: (change: QueuedChange) => boolean) {
    // Collected before the edit, because changed records leave `failedChanges`. The edit below
    // finds them by identity, so they must be the very objects that the outbox holds.
    const retried = failedChanges.value.filter(isMeant)
    // `attempts` isn't set back, so the limit counts over all retries of a change.
    const again = { status: 'pending', error: null, failedAt: null, retriedAt: new Date().toISOString() } as const
    outbox.edit(
      change => retried.includes(change),
      change => ({ ...change, ...again }),
    )
    return retried.length
  }
  // One change asked for by its id is sent again however often it was refused; the limit holds
  // only for `retryAllFailed`.
  function retryFailed(id: string) {
    retry(change => change.id === id)
    return pendingChanges.value.find(change => change.id === id) ?? null
  }

  function resetState() {
    // Takes failed and pending changes alike, also one that is just being sent.
    remove(() => true)
    isProcessing.value = false
    lastSyncAttempt.value = error.value = null
  }

  const getQueueStats = () => ({
    pending: {
      count: pendingCount.value,
      size: pendingSize.value,
      byType: pendingByType.value,
      byOperation: pendingByOperation.value,
    },
    failed: { count: failedCount.value, size: failedSize.value, retryable: retryableFailedChanges.value.length },
    total: { count: totalCount.value, size: totalSize.value },
    isProcessing: isProcessing.value,
    oldestChange: oldestPendingChange.value,
  })
  function getHabitQueueStats() {
    // Taken once for both parts, so that the total is reckoned from the same changes as the parts.
    const [pending, failed] = [pendingChanges.value.filter(isHabit), failedChanges.value.filter(isHabit)]
    const { count, size } = summary([...pending, ...failed])
    return { pending: summary(pending), failed: summary(failed), total: { count, size } }
  }

  return {
    pendingChanges,
    failedChanges,
    pendingCount,
    failedCount,
    totalCount,
    pendingSize,
    failedSize,
    totalSize,
    hasPending: computed(() => pendingCount.value > 0),
    hasFailed: computed(() => failedCount.value > 0),
    pendingByType,
    pendingByOperation,
    oldestPendingChange,
    retryableFailedChanges,
    isProcessing,
    lastSyncAttempt,
    error,
    enqueue,
    addOperation: enqueue,
    enqueueBatch,
    // Only looks: the change stays in the outbox until `markAsSynced` or one of the removing
    // actions takes it out, so a sending that breaks off doesn't lose it.
    dequeue: () => oldestPendingChange.value,
    // The change stays among the pending ones, and `markAsFailed` can still find it there.
    markAsSyncing: (id: string) => mark(id, { status: 'syncing', syncStartedAt: new Date().toISOString() }),
    // A change that the server has taken is removed, not kept with another status. `false` means
    // that no change had this id.
    markAsSynced: (id: string) => remove(change => change.id === id) > 0,
    markAsFailed,
    retryFailed,
    retryAllFailed: () => retry(change => change.attempts < retries),
    // Unlike `retryAllFailed`, this has no limit on attempts.
    retryFailedHabitChanges: () => retry(isHabit),
    removeChange: (id: string) => remove(change => change.id === id) > 0,
    clearQueue: () => remove(() => true),
    // This includes changes marked as 'syncing'.
    clearPending: () => remove(isPending),
    clearFailed: () => remove(isFailed),
    clearResolvedFailed: () => remove(isFailed),
    clearHabitChanges: () => remove(isHabit),
    restoreFromStorage: outbox.catchUp,
    resetState,
    getQueueStats,
    getHabitQueueStats,
  }
})

export default useOfflineQueueStore
