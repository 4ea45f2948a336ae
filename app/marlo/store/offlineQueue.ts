// The operation queue: write requests that pages made while the device had no network.
import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import type { Change, DataType, QueuedChange } from '#core/change'
import { isSameRecord, syncedKinds } from '#core/change'
import type { Fields, Id } from '#core/value'
import { fieldsOf, idOf, listOf } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { withRealId } from '@/marlo/offline/temp-ids'
import { getStorageSync, setStorageSync } from './storage'

export const OperationType = { CREATE: 'create', UPDATE: 'update', DELETE: 'delete', SYNC: 'sync' } as const
export const OperationStatus = {
  PENDING: 'pending',
  PROCESSING: 'processing',
  COMPLETED: 'completed',
  FAILED: 'failed',
} as const
export type OperationType = (typeof OperationType)[keyof typeof OperationType]
export type OperationStatus = (typeof OperationStatus)[keyof typeof OperationStatus]

/** What a request was about: `dataType` is the plural name that its address gave. */
export interface OperationPayload extends Fields {
  dataType?: string
  id?: Id | undefined
  data?: unknown
}
export interface NewOperation {
  /** The id under which the request went out, if it did. */
  id?: string | undefined
  type: OperationType
  payload?: OperationPayload
  metadata?: Fields
}
export interface QueuedOperation {
  id: string
  type: OperationType
  status: OperationStatus
  payload: OperationPayload
  metadata: Fields
  retryCount: number
  createdAt: string
  updatedAt: string
  processedAt: string | null
  error: string | null
}

/** What an operation does to a record, as the change queue would hold it. */
export function changeOf({ id, type, payload, metadata, createdAt }: QueuedOperation): WaitingChange | undefined {
  const dataType = syncedKinds[payload.dataType ?? '']
  if (!dataType || type === 'sync') return
  const data = fieldsOf(payload.data)
  return {
    id,
    dataType,
    operation: type,
    data: type === 'create' ? data : { ...data, id: data.id ?? payload.id },
    userId: idOf(metadata.userId) || null,
    timestamp: Date.parse(createdAt),
    createdAt,
  }
}
type WaitingChange = Change & Pick<QueuedChange, 'id' | 'userId' | 'timestamp' | 'createdAt'>

const listKey = 'offline_queue'
const switchKey = 'offline_queue_enabled'

const now = () => new Date().toISOString()

function read(): QueuedOperation[] {
  const text = getStorageSync(listKey)
  return typeof text === 'string' ? (listOf(JSON.parse(text)) as QueuedOperation[]) : []
}
const count = (queue: readonly QueuedOperation[], status: OperationStatus) =>
  queue.filter(operation => operation.status === status).length

const initial = () => ({
  queue: markRaw<QueuedOperation[]>([]),
  processing: false,
  queueEnabled: true,
  autoProcess: true,
  maxRetries: 3,
  retryDelay: 5000,
  error: null as string | null,
})

export const useOfflineQueueStore = defineStore('offlineQueue', {
  state: initial,

  getters: {
    stats: ({ queue }) => ({
      total: queue.length,
      pending: count(queue, 'pending'),
      processing: count(queue, 'processing'),
      completed: count(queue, 'completed'),
      failed: count(queue, 'failed'),
    }),
    isProcessing: state => state.processing,
    pendingOperations: state => state.queue.filter(operation => operation.status === 'pending'),
    failedOperations: state => state.queue.filter(operation => operation.status === 'failed'),
    completedOperations: state => state.queue.filter(operation => operation.status === 'completed'),
    pendingCount: state => count(state.queue, 'pending'),
    failedCount: state => count(state.queue, 'failed'),
    hasPending: state => count(state.queue, 'pending') > 0,
    hasFailed: state => count(state.queue, 'failed') > 0,
    canProcess: state => state.queueEnabled && !state.processing && count(state.queue, 'pending') > 0,
  },

  actions: {
    /** Every change of the list: read, changed and written in one go, since another window may have written it. */
    change(edit: (queue: QueuedOperation[]) => QueuedOperation[]) {
      const queue = edit(read())
      setStorageSync(listKey, JSON.stringify(queue))
      this.queue = markRaw(queue)
    },
    edit(isMeant: (operation: QueuedOperation) => boolean, fields: Partial<QueuedOperation>) {
      this.change(queue =>
        queue.map(operation => (isMeant(operation) ? { ...operation, ...fields, updatedAt: now() } : operation)),
      )
    },

    addOperation(operation: NewOperation) {
      return this.addOperations([operation])[0] as string
    },
    addOperations(operations: NewOperation[]) {
      const added = operations.map(
        ({ id = newId(''), type, payload = {}, metadata = {} }): QueuedOperation => ({
          id,
          type,
          status: 'pending',
          payload,
          metadata,
          retryCount: 0,
          createdAt: now(),
          updatedAt: now(),
          processedAt: null,
          error: null,
        }),
      )
      this.change(queue => [...queue, ...added])
      return added.map(({ id }) => id)
    },

    updateOperationStatus(id: string, status: OperationStatus, error: string | null = null) {
      const operation = this.getOperation(id)
      if (!operation) return
      this.edit(each => each.id === id, {
        status,
        ...((status === 'completed' || status === 'failed') && { processedAt: now() }),
        ...(error !== null && { error, retryCount: operation.retryCount + 1 }),
      })
    },
    markAsProcessing(id: string) {
      this.updateOperationStatus(id, 'processing')
    },
    markAsCompleted(id: string) {
      this.updateOperationStatus(id, 'completed')
    },
    markAsFailed(id: string, error: string) {
      this.updateOperationStatus(id, 'failed', error)
    },
    retryFailedOperation(id: string) {
      this.edit(operation => operation.id === id && operation.status === 'failed', { status: 'pending', error: null })
    },
    retryAllFailed() {
      this.edit(operation => operation.status === 'failed', { status: 'pending', error: null })
    },

    removeOperation(id: string) {
      this.removeOperations([id])
    },
    removeOperations(ids: string[]) {
      this.change(queue => queue.filter(operation => !ids.includes(operation.id)))
    },
    clearCompleted() {
      this.change(queue => queue.filter(operation => operation.status !== 'completed'))
    },
    clearFailed() {
      this.change(queue => queue.filter(operation => operation.status !== 'failed'))
    },

    setProcessing(processing: boolean) {
      this.processing = processing
    },
    setQueueEnabled(enabled: boolean) {
      this.queueEnabled = enabled
      setStorageSync(switchKey, enabled)
    },
    setAutoProcess(enabled: boolean) {
      this.autoProcess = enabled
    },
    setMaxRetries(retries: number) {
      this.maxRetries = retries
    },
    setRetryDelay(delay: number) {
      this.retryDelay = delay
    },
    setError(error: string | null) {
      this.error = error
    },
    clearError() {
      this.error = null
    },

    init() {
      this.restoreFromStorage()
    },
    restoreFromStorage() {
      const enabled = getStorageSync(switchKey)
      if (typeof enabled === 'boolean') this.queueEnabled = enabled
      try {
        // what a run that has ended was sending counts as not sent: the server knows it by its id
        this.queue = markRaw(
          read().map(operation =>
            operation.status === 'processing' ? { ...operation, status: 'pending', updatedAt: now() } : operation,
          ),
        )
      } catch {
        this.error = '恢复队列失败'
        this.queue = markRaw([])
      }
    },
    resetState() {
      Object.assign(this, initial())
    },
    generateId(): string {
      return newId('')
    },
    getOperation(id: string) {
      return this.queue.find(operation => operation.id === id)
    },
    /** What waits to be done to a record, oldest first. */
    changesTo(dataType: DataType, id: Id) {
      return this.queue
        .filter(({ status }) => status === 'pending' || status === 'processing')
        .flatMap(operation => changeOf(operation) ?? [])
        .map(withRealId)
        .filter(change => isSameRecord(change, dataType, id))
    },
    getOperationsByType(type: OperationType) {
      return this.queue.filter(operation => operation.type === type)
    },
    getOperationsByStatus(status: OperationStatus) {
      return this.queue.filter(operation => operation.status === status)
    },
  },
})

export default useOfflineQueueStore
