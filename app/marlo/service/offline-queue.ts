// Keeps the writes that pages make straight through the API while there is no network, and sends them later. It knows
// the same rules as the change queue, and waits until that one is empty.
import { type ChangeType, type DataType, syncedKinds } from '#core/change'
import { tooLong } from '#core/limits'
import type { Envelope, Fields, Id } from '#core/value'
import { fieldsOf, idOf } from '#core/value'
import { executeChange } from '@/marlo/offline/calls'
import { realId, withRealId } from '@/marlo/offline/temp-ids'
import type { RequestConfig } from '@/marlo/request'
import { signedInUser } from '@/marlo/session/session'
import { useOfflineQueueStore as useChangeQueueStore } from '@/marlo/store/offline-queue'
import type { NewOperation, OperationPayload, OperationType, QueuedOperation } from '@/marlo/store/offlineQueue'
import { changeOf, useOfflineQueueStore } from '@/marlo/store/offlineQueue'
import { useSyncStore } from '@/marlo/store/sync'
import { exclusive } from '@/phone/exclusive'
import { toast, vibrate } from '@/phone/feedback'
import { onNetworkChange } from '@/phone/network'
import { cloudSync } from './cloud-sync'
import { isServerTrouble } from './offline-queue-manager'

const plurals = Object.fromEntries(Object.entries(syncedKinds).map(([plural, kind]) => [kind, plural]))

/** Only the plain writes of a record can wait here; whatever else a page sends needs its answer at once. */
export function parseResourceUrl(url: string): { dataType: string; id?: Id } | undefined {
  const [, kind = '', id] = url.match(/^\/?tallora\/(\w+)\/(?:create|update|delete)(?:\?id=([^&]+))?$/) ?? []
  const dataType = plurals[kind]
  return dataType ? { dataType, ...(id && { id }) } : undefined
}

const typeOf: Record<string, ChangeType> = { POST: 'create', PUT: 'update', PATCH: 'update', DELETE: 'delete' }

/** `answered`: the server has spoken; else the operation waits on. */
type Result = 'completed' | 'failed' | 'skipped' | 'unanswered'

export class OfflineQueueService {
  private processTimer: ReturnType<typeof setInterval> | undefined
  private running = false

  async init() {
    console.info('[离线队列] 初始化离线队列服务')
    useOfflineQueueStore().restoreFromStorage()
    this.setupNetworkListener()
    this.cleanupOldOperations()
    this.startAutoProcess()
  }
  setupNetworkListener() {
    onNetworkChange(type => {
      if (type !== 'none') this.processSoon()
    })
  }

  /** Takes a request in the server's place: online too, where an older write to its record still waits. */
  async take(
    { url, method, data, header = {}, options }: RequestConfig,
    isOnline: boolean,
  ): Promise<Envelope | undefined> {
    const resource = parseResourceUrl(url)
    const type = typeOf[method.toUpperCase()]
    if (!resource || !type) return
    const dataType = syncedKinds[resource.dataType] as DataType
    const id = idOf(fieldsOf(data).id ?? resource.id)
    if (isOnline && (type === 'create' || !this.isWaiting(dataType, id))) return
    const complaint = tooLong(dataType, fieldsOf(data))
    if (complaint) {
      toast(complaint)
      return { code: -1, msg: complaint, data: null }
    }
    const payload = { ...resource, data, method, url, headers: header }
    const metadata = { queuedAt: new Date().toISOString(), originalRequest: { method, url } }
    const operationId = await this.addOperation(type, payload, metadata, options?.changeId)
    if (isOnline) this.processSoon()
    if (operationId) return { code: 0, msg: '请求已加入离线队列', data: { operationId, queued: true } }
  }

  /** The queue as it is stored: another window may have left something there, or sent it. */
  private latest() {
    const queue = useOfflineQueueStore()
    if (!this.running) queue.restoreFromStorage()
    return queue
  }
  private isWaiting(dataType: DataType, id: Id) {
    const record = realId(id)
    return useChangeQueueStore().isWaiting(dataType, record) || this.latest().changesTo(dataType, record).length > 0
  }

  async addOperation(type: OperationType, payload: OperationPayload, metadata: Fields = {}, id?: string) {
    const [added] = await this.addOperations([{ id, type, payload, metadata }])
    if (!added) return null
    vibrate()
    toast('已加入离线队列', { icon: 'success' })
    return added
  }
  async addOperations(operations: NewOperation[]) {
    const queue = useOfflineQueueStore()
    if (!queue.queueEnabled) return []
    try {
      const userId = signedInUser() ?? null
      return queue.addOperations(operations.map(each => ({ ...each, metadata: { ...each.metadata, userId } })))
    } catch (error) {
      console.error('[离线队列] ❌ 添加操作失败:', error instanceof Error ? error.name : '')
      return []
    }
  }
  async removeOperation(id: string) {
    return this.removeOperations([id])
  }
  async removeOperations(ids: string[]) {
    useOfflineQueueStore().removeOperations(ids)
    return { success: true }
  }

  private isOnline() {
    return useSyncStore().networkStatus === 'online' && signedInUser() !== undefined
  }
  processSoon() {
    const queue = this.latest()
    if (queue.autoProcess && queue.canProcess && this.isOnline()) void this.processQueue()
  }

  async processQueue() {
    const queue = this.latest()
    if (this.running) return { success: false, reason: 'already_processing' }
    if (!queue.canProcess || useChangeQueueStore().hasPending) return { success: false, reason: 'cannot_process' }
    this.running = true
    queue.setProcessing(true)
    queue.clearError()
    try {
      const results = (await exclusive('tallora-operations', () => this.processAll())) ?? []
      const count = (result: Result) => results.filter(each => each === result).length
      const [success, failed] = [count('completed'), count('failed')]
      queue.clearCompleted()
      if (failed) toast(`${failed} 个操作失败`, { duration: 2000 })
      else if (success) toast(`已同步 ${success} 个操作`, { icon: 'success', duration: 2000 })
      const skipped = results.length - success - failed
      return { success: true, results: { total: results.length, success, failed, skipped } }
    } catch (error) {
      const message = (error instanceof Error && error.message) || '处理队列失败'
      queue.setError(message)
      toast('同步失败', { duration: 2000 })
      return { success: false, error: message }
    } finally {
      this.running = false
      queue.setProcessing(false)
    }
  }

  private async processAll() {
    const queue = useOfflineQueueStore()
    queue.restoreFromStorage()
    const results: Result[] = []
    for (const operation of queue.pendingOperations) {
      // the rest may be about the same record: it doesn't go ahead
      results.push(
        results.includes('unanswered') || !this.isOnline() ? 'skipped' : await this.processOperation(operation),
      )
    }
    return results
  }

  async processOperation(operation: QueuedOperation): Promise<Result> {
    const queue = useOfflineQueueStore()
    const { id, metadata } = operation
    const owner = metadata.userId
    if (queue.getOperation(id)?.status !== 'pending' || (owner != null && String(owner) !== String(signedInUser())))
      return 'skipped'
    queue.markAsProcessing(id)
    const reply = await this.executeOperation(operation)
    if (!reply || reply.code === 401 || isServerTrouble(reply)) {
      queue.updateOperationStatus(id, 'pending')
      return 'unanswered'
    }
    if (reply.code === 0) queue.markAsCompleted(id)
    else queue.markAsFailed(id, reply.msg || '同步失败')
    return reply.code === 0 ? 'completed' : 'failed'
  }

  private async executeOperation(operation: QueuedOperation): Promise<Envelope | false> {
    if (operation.type === 'sync') {
      const { success } = await cloudSync.sync()
      return success && { code: 0, msg: '', data: null }
    }
    const change = changeOf(operation)
    return change ? executeChange(withRealId(change)) : { code: -1, msg: '未知数据类型', data: null }
  }

  startAutoProcess() {
    this.stopAutoProcess()
    this.processTimer = setInterval(() => this.processSoon(), 30_000)
  }
  stopAutoProcess() {
    clearInterval(this.processTimer)
  }
  cleanupOldOperations() {
    const queue = useOfflineQueueStore()
    const yesterday = new Date(Date.now() - 86_400_000).toISOString()
    const old = queue.completedOperations.filter(({ processedAt }) => processedAt !== null && processedAt < yesterday)
    if (old.length) queue.removeOperations(old.map(({ id }) => id))
  }

  retryFailedOperation(id: string) {
    useOfflineQueueStore().retryFailedOperation(id)
    this.processSoon()
  }
  retryAllFailed() {
    useOfflineQueueStore().retryAllFailed()
    this.processSoon()
  }
  clearFailed() {
    useOfflineQueueStore().clearFailed()
    toast('已清除失败操作', { icon: 'success' })
  }
  getQueueStats() {
    return useOfflineQueueStore().stats
  }
  destroy() {
    this.stopAutoProcess()
  }
}

export default new OfflineQueueService()
