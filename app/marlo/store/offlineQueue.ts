// The waiting changes described as requests, for the requests that pages send without a store. The store of the same name in
// `offline-queue.ts` holds the changes themselves, and can delete them all. They are kept and sent in `offline/`.
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { ChangeType, QueuedChange } from '#core/change'
import { listNameOf } from '#core/kinds'
import type { Fields } from '#core/value'
import { useOfflineQueueStore as useChangeQueueStore } from './offline-queue'
import { getStorageSync, setStorageSync } from './storage'

export const OperationType = { CREATE: 'create', UPDATE: 'update', DELETE: 'delete', SYNC: 'sync' } as const
export const OperationStatus = {
  PENDING: 'pending',
  PROCESSING: 'processing',
  COMPLETED: 'completed',
  FAILED: 'failed',
} as const
export type OperationStatus = (typeof OperationStatus)[keyof typeof OperationStatus]

export interface QueuedOperation {
  id: string
  type: ChangeType
  status: OperationStatus
  /** `dataType` is the plural name that requests have for the kind. */
  payload: Fields
  retryCount: number
  createdAt: string
  processedAt: string | null
  error: string | null
}

const statuses = { pending: 'pending', syncing: 'processing', failed: 'failed' } as const

const operationOf = (change: QueuedChange): QueuedOperation => ({
  id: change.id,
  type: change.operation,
  status: statuses[change.status],
  payload: { dataType: listNameOf(change.dataType), id: change.data.id, data: change.data },
  retryCount: change.attempts,
  createdAt: change.createdAt,
  processedAt: change.failedAt ?? null,
  error: change.error?.message ?? null,
})

const switchKey = 'offline_queue_enabled'

export const useOfflineQueueStore = defineStore('offlineQueue', () => {
  const changes = useChangeQueueStore()
  const queue = computed(() => [...changes.failedChanges, ...changes.pendingChanges].map(operationOf))
  const inStatus = (status: OperationStatus) => queue.value.filter(operation => operation.status === status)
  const stats = computed(() => ({
    total: queue.value.length,
    pending: inStatus('pending').length,
    processing: inStatus('processing').length,
    completed: 0, // what the server took is gone from here
    failed: inStatus('failed').length,
  }))

  /** Whether requests are held back at all without a network. */
  const queueEnabled = ref(getStorageSync(switchKey) !== false)
  function setQueueEnabled(isEnabled: boolean) {
    queueEnabled.value = isEnabled
    setStorageSync(switchKey, isEnabled)
  }

  return {
    queue,
    stats,
    pendingOperations: computed(() => inStatus('pending')),
    failedOperations: computed(() => inStatus('failed')),
    pendingCount: computed(() => stats.value.pending),
    failedCount: computed(() => stats.value.failed),
    hasPending: computed(() => stats.value.pending > 0),
    hasFailed: computed(() => stats.value.failed > 0),
    isProcessing: computed(() => changes.isProcessing),
    canProcess: computed(() => queueEnabled.value && !changes.isProcessing && stats.value.pending > 0),
    queueEnabled,
    setQueueEnabled,
    getOperationsByType: (type: string) => queue.value.filter(operation => operation.type === type),
    getOperationsByStatus: inStatus,
    getOperation: (id: string) => queue.value.find(operation => operation.id === id),
    removeOperation: changes.removeChange,
    retryFailedOperation: changes.retryFailed,
    retryAllFailed: changes.retryAllFailed,
    clearFailed: changes.clearFailed,
  }
})

export default useOfflineQueueStore
