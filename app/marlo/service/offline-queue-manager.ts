// Replays the change queue: one change at a time, in order, each under the id of its first try.
import type { Change, DataType, QueuedChange } from '#core/change'
import { recordOf } from '#core/change'
import type { Envelope, Id } from '#core/value'
import { createdId } from '#core/value'
import { executeChange, rankOf } from '@/marlo/offline/calls'
import { recordLists } from '@/marlo/offline/lists'
import { rememberId } from '@/marlo/offline/temp-ids'
import { expiryState, renewSession, signedInUser } from '@/marlo/session/session'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { syncConfig, useSyncStore } from '@/marlo/store/sync'
import { useUserStore } from '@/marlo/store/user'
import { exclusive } from '@/phone/exclusive'
import { toast } from '@/phone/feedback'
import { networkType, onNetworkChange } from '@/phone/network'

interface ChangeResult {
  success: boolean
  changeId: string
  dataType: DataType
  response?: Envelope
  error?: { message: string; shouldRetry: boolean }
}
export interface ReplayResult {
  success: boolean
  total?: number
  successCount?: number
  failedCount?: number
  results?: ChangeResult[]
  /** `trouble`: the server had some of its own, and part of the changes wait on. */
  reason?: 'processing' | 'cannot_sync' | 'unanswered' | 'trouble'
  error?: string
}

/** The server's own trouble is no verdict on a change. */
export const isServerTrouble = ({ code }: Envelope) => code === 429 || (code >= 500 && code < 600)
const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

export class OfflineQueueManager {
  private processingTimer: ReturnType<typeof setInterval> | undefined
  private isDestroyed = false
  private isInitialized = false
  private running: Promise<ReplayResult> | undefined
  /** While nobody answers, the device asks less and less often; not by the device's clock, which may be put back. */
  private silences = 0
  private restsUntil = 0

  /** `gap` is the pause between two changes, in milliseconds. */
  constructor(public gap = 80) {}

  get isProcessing() {
    return this.running !== undefined
  }

  async init() {
    if (this.isInitialized) return
    this.isInitialized = true
    console.info('[离线队列] 初始化离线队列管理器')
    useOfflineQueueStore().restoreFromStorage()
    useSyncStore().restoreFromStorage()
    await this.setupNetworkListener()
    this.startAutoProcess()
    this.logQueueStatus()
  }

  private async setupNetworkListener() {
    const setStatus = (type: string) => useSyncStore().setNetworkStatus(type === 'none' ? 'offline' : 'online')
    onNetworkChange(type => {
      setStatus(type)
      if (type === 'none') return console.info('[离线队列] 网络已断开，后续变更将保存在本地队列')
      console.info('[离线队列] 网络已恢复，准备同步本地变更')
      this.restsUntil = 0
      this.processSoon()
    })
    setStatus(await networkType())
    this.processSoon()
  }

  async recordChange(dataType: DataType, operation: Change['operation'], data: Change['data']) {
    const { id } = useOfflineQueueStore().addOperation({ dataType, operation, data })
    this.processSoon()
    return { success: true, method: 'queued', changeId: id }
  }

  /** Starts a replay if there is something to do, without anybody waiting for it. */
  processSoon() {
    if (this.isDue()) void this.processQueue()
  }
  isDue() {
    const isPossible = signedInUser() !== undefined && useSyncStore().canSync && !this.running
    if (!isPossible || performance.now() < this.restsUntil) return false
    const queue = useOfflineQueueStore()
    queue.restoreFromStorage() // another window may have left something, or sent it
    return queue.hasPending
  }

  /** `isSyncing`: the caller set the status "syncing" itself, which keeps every other replay out. */
  async processQueue({ isSyncing = false } = {}): Promise<ReplayResult> {
    const queue = useOfflineQueueStore()
    const sync = useSyncStore()
    if (this.running) return { success: false, reason: 'processing' }
    if (!queue.hasPending) return { success: true, total: 0, successCount: 0, failedCount: 0 }
    const isAllowed = isSyncing ? this.canContinueProcessing() : sync.canSync
    if (!isAllowed || signedInUser() === undefined) return { success: false, reason: 'cannot_sync' }
    this.running = exclusive('tallora-replay', () => this.replay())
      .then(result => result ?? { success: false, reason: 'processing' as const })
      .finally(() => {
        this.running = undefined
      })
    return this.running
  }

  private async replay(): Promise<ReplayResult> {
    const queue = useOfflineQueueStore()
    queue.setProcessing(true)
    try {
      const renewal = expiryState() === 'expired' ? await renewSession() : 'renewed'
      if (renewal === 'refused') useUserStore().setToken()
      if (renewal !== 'renewed') {
        this.rest(true)
        return { success: false, reason: 'unanswered' }
      }
      const { results, reason } = await this.processBatch()
      const failedCount = results.filter(result => !result.success).length
      const successCount = results.length - failedCount
      await this.refreshAffectedStores(results.filter(result => result.success).map(result => result.dataType))
      const now = new Date().toISOString()
      queue.setLastSyncAttempt(now)
      if (successCount) useSyncStore().setLastSyncTime(now)
      if (failedCount) toast(`${failedCount} 项同步失败`, { duration: 2000 })
      else if (successCount) toast(`已同步 ${successCount} 项`, { icon: 'success', duration: 1500 })
      const total = results.length
      return { success: !failedCount && !reason, total, successCount, failedCount, results, ...(reason && { reason }) }
    } catch (error) {
      const message = (error instanceof Error && error.message) || '队列处理失败'
      console.error('[离线队列] 队列处理失败:', message)
      queue.setError({ message, timestamp: new Date().toISOString() })
      this.rest(true)
      return { success: false, error: message }
    } finally {
      queue.setProcessing(false)
    }
  }

  /** Sends what waits, also what joins meanwhile, until nothing is left or nobody answers. */
  private async processBatch() {
    const queue = useOfflineQueueStore()
    queue.restoreFromStorage()
    const results: ChangeResult[] = []
    const owner = signedInUser()
    const stuck = new Set<string>()
    let reason: 'unanswered' | 'trouble' | undefined
    while (reason !== 'unanswered' && signedInUser() === owner && this.canContinueProcessing()) {
      const change = this.next(owner, stuck)
      if (!change) break
      const result = await this.processChange(change)
      if (typeof result === 'object') results.push(result)
      else {
        reason = result
        stuck.add(recordOf(change))
      }
      if (this.canContinueProcessing()) await pause(this.gap)
    }
    this.rest(reason !== undefined)
    return { results, reason }
  }
  private rest(isNeeded: boolean) {
    this.silences = isNeeded ? this.silences + 1 : 0
    this.restsUntil = isNeeded ? performance.now() + Math.min(syncConfig.syncInterval * 2 ** this.silences, 60_000) : 0
  }

  /** By kind, then in the order in which they were made. */
  private next(owner: Id | undefined, stuck: ReadonlySet<string>) {
    let first: QueuedChange | undefined
    for (const change of useOfflineQueueStore().pendingChanges) {
      const isMine = change.userId === null || String(change.userId) === String(owner)
      if (!isMine || stuck.has(recordOf(change))) continue
      if (!first || rankOf(change.dataType) < rankOf(first.dataType)) first = change
    }
    return first
  }

  /** Answers the outcome, or why the change waits on. */
  private async processChange(change: QueuedChange): Promise<ChangeResult | 'unanswered' | 'trouble'> {
    useOfflineQueueStore().markAsSyncing(change.id)
    const reply = await executeChange(change)
    if (!reply || reply.code === 401) return 'unanswered'
    try {
      return isServerTrouble(reply) ? 'trouble' : this.settle(change, reply)
    } catch {
      return 'trouble' // a full device has no room for the outcome; the server will tell it again
    }
  }

  private settle(change: QueuedChange, reply: Envelope): ChangeResult {
    const queue = useOfflineQueueStore()
    const { id: changeId, dataType } = change
    if (reply.code !== 0) {
      const error = { message: reply.msg || '同步失败', shouldRetry: false }
      queue.markAsFailed(changeId, error)
      // what was done to a record that the server doesn't take can't be done there either
      if (change.operation === 'create') queue.refuseRest(change, error)
      return { success: false, changeId, dataType, error }
    }
    // first of all it leaves the list: a full device has room for the rest then
    queue.markAsSynced(changeId)
    const id = createdId(reply.data)
    if (change.tempId && id) this.remapTempId(change.tempId, id)
    queue.forgetRefused(change)
    recordLists.get(dataType)?.settle(change.tempId)
    return { success: true, changeId, dataType, response: reply }
  }

  remapTempId(tempId: Id, id: Id) {
    rememberId(tempId, id)
    const isAbout = (change: QueuedChange) => String(change.data.id) === String(tempId)
    const queue = useOfflineQueueStore()
    if (![...queue.pendingChanges, ...queue.failedChanges].some(isAbout)) return
    const remap = (change: QueuedChange) => (isAbout(change) ? { ...change, data: { ...change.data, id } } : change)
    queue.change((pending, failed) => [pending.map(remap), failed.map(remap)])
  }

  private async refreshAffectedStores(dataTypes: DataType[]) {
    await Promise.allSettled([...new Set(dataTypes)].map(dataType => recordLists.get(dataType)?.refresh()))
  }

  canContinueProcessing() {
    const { networkStatus, syncEnabled } = useSyncStore()
    return !this.isDestroyed && networkStatus === 'online' && syncEnabled && useOfflineQueueStore().hasPending
  }

  async retryFailedChange(id: string): Promise<ReplayResult> {
    if (!useOfflineQueueStore().retryFailed(id)) return { success: false, error: '变更不存在' }
    return this.processQueue()
  }
  async retryAllFailed(): Promise<ReplayResult & { count?: number }> {
    return useOfflineQueueStore().retryAllFailed() ? this.processQueue() : { success: true, count: 0 }
  }

  startAutoProcess() {
    this.stopAutoProcess()
    this.processingTimer = setInterval(() => this.processSoon(), syncConfig.syncInterval)
  }
  stopAutoProcess() {
    clearInterval(this.processingTimer)
  }

  clearQueue() {
    useOfflineQueueStore().clearQueue()
  }
  getQueueStats() {
    return useOfflineQueueStore().getQueueStats()
  }
  logQueueStatus() {
    const { pendingCount: pending, failedCount: failed, totalCount: total } = useOfflineQueueStore()
    console.debug('[离线队列调试] 队列状态:', { pending, failed, total })
  }
  destroy() {
    this.isDestroyed = true
    this.stopAutoProcess()
  }
}

/** The one that replays this device's changes. */
export const queueManager = new OfflineQueueManager()
