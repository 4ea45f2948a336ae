// Decides when waiting changes are sent: when the network comes back, every few seconds, and when the user taps "sync".
// They are kept and sent in `offline/`.
import type { Change, DataType, QueuedChange } from '#core/change'
import { kindsNaming } from '#core/kinds'
import type { Envelope } from '#core/value'
import { due, isResting, wake } from '@/marlo/offline/due'
import { kinds } from '@/marlo/offline/kinds'
import { isOffline } from '@/marlo/offline/network'
import { endedOtherwise } from '@/marlo/offline/otherwise'
import { catchUp, changes, opened } from '@/marlo/offline/outbox'
import { halt, replay } from '@/marlo/offline/replay'
import { changesWait } from '@/marlo/seams'
import { expiryState, renewSession, signedInUser } from '@/marlo/session/session'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { syncConfig, useSyncStore } from '@/marlo/store/sync'
import { useUserStore } from '@/marlo/store/user'
import { exclusive } from '@/phone/exclusive'
import { toast } from '@/phone/feedback'
import { onAppShow } from '@/phone/hooks'
import { networkType, onNetworkChange } from '@/phone/network'

interface ChangeResult {
  success: boolean
  changeId: string
  dataType: DataType
  response: Envelope
}
export interface ReplayResult {
  success: boolean
  total?: number
  successCount?: number
  failedCount?: number
  results?: ChangeResult[]
  /** `unanswered`: the server didn't answer some of them, or had trouble of its own. These go on waiting. */
  reason?: 'processing' | 'cannot_sync' | 'unanswered'
  error?: string
}

const isWaiting = (change: QueuedChange) => change.status !== 'failed'
const hasPending = () => changes().some(isWaiting)
const resultOf = (change: QueuedChange, response: Envelope): ChangeResult => {
  const { id: changeId, dataType } = change
  return { success: response.code === 0, changeId, dataType, response }
}

export class OfflineQueueManager {
  private processingTimer: ReturnType<typeof setInterval> | undefined
  private isInitialized = false
  private running: Promise<ReplayResult> | undefined

  get isProcessing() {
    return this.running !== undefined
  }

  async init() {
    if (this.isInitialized) return
    this.isInitialized = true
    console.info('[离线队列] 初始化离线队列管理器')
    useSyncStore().restoreFromStorage()
    const setStatus = (type: string) => useSyncStore().setNetworkStatus(type === 'none' ? 'offline' : 'online')
    onNetworkChange(type => {
      setStatus(type)
      if (type === 'none') return console.info('[离线队列] 网络已断开，后续变更将保存在本地队列')
      console.info('[离线队列] 网络已恢复，准备同步本地变更')
      wake()
      this.processSoon()
    })
    setStatus(await networkType())
    onAppShow(() => {
      wake()
      void this.processSoon()
    })
    changesWait.join(() => this.processSoon())
    this.startAutoProcess()
    this.processSoon()
  }

  async recordChange(dataType: DataType, operation: Change['operation'], data: Change['data']) {
    const { id } = useOfflineQueueStore().addOperation({ dataType, operation, data })
    this.processSoon()
    return { success: true, method: 'queued', changeId: id }
  }

  /** Sends what waits, if anything does. Nobody waits for the outcome. */
  async processSoon() {
    if (await this.isDue()) await this.processQueue()
    else if (!this.running) halt()
  }
  async isDue() {
    if (signedInUser() !== undefined && useSyncStore().networkStatus === 'offline') await isOffline()
    const isPossible = () => signedInUser() !== undefined && useSyncStore().canSync && !this.running && !isResting()
    if (!isPossible()) return false
    await catchUp() // the app may be open in another window, which has added changes or sent some
    return isPossible() && due().length > 0
  }

  /**
   * Sends what waits, and answers what became of it. The store's status "syncing" keeps everybody from starting another
   * round; a caller that has set it itself says so by `isSyncing`.
   */
  async processQueue({ isSyncing = false } = {}): Promise<ReplayResult> {
    await opened()
    if (this.running) return { success: false, reason: 'processing' }
    if (!hasPending()) return { success: true, total: 0, successCount: 0, failedCount: 0 }
    const isAllowed = isSyncing ? this.canContinueProcessing() : useSyncStore().canSync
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
    queue.isProcessing = true
    try {
      const renewal = expiryState() === 'expired' ? await renewSession() : 'renewed'
      if (renewal === 'refused') useUserStore().setToken()
      if (renewal !== 'renewed') return { success: false, reason: 'unanswered' }
      const { results: answered, isUnanswered } = await replay(() => this.canContinueProcessing())
      const results = answered.map(({ change, reply }) => resultOf(change, reply))
      const successCount = results.filter(result => result.success).length
      const failedCount = results.length - successCount
      const hasWaited = answered.some(({ change }) => change.status === 'pending' && !change.isAgain)
      // While a change waited, other devices wrote too; and what made a record may have made one more, the next of a
      // repeating task say. These lists are fetched again.
      const concerned = answered.filter(({ change }) => change.status === 'pending' || change.tempId)
      // so are those that name what was deleted: parts went along, and names stay as they last were
      const types = concerned.flatMap(({ change: { dataType, operation } }) =>
        operation === 'delete' ? [dataType, ...kindsNaming(dataType)] : dataType,
      )
      const lists = new Set(types.map(type => kinds.get(type)))
      await Promise.allSettled([...lists].map(kind => kind?.refresh()))
      const now = new Date().toISOString()
      queue.lastSyncAttempt = now
      if (successCount) useSyncStore().setLastSyncTime(now)
      const isLeft = isUnanswered || changes().some(({ status }) => status === 'pending')
      const other = endedOtherwise(answered)
      if (failedCount) toast(`${failedCount} 项同步失败`, { duration: 2000 })
      else if (answered.some(({ isWithdrawn }) => isWithdrawn)) toast('共享的内容已不在或只能查看，你的更改没有保存')
      else if (other) toast(other, { duration: 3000 })
      else if (hasWaited && !isLeft) toast('离线时的更改都已保存', { icon: 'success', duration: 1500 })
      const reason = isLeft && { reason: 'unanswered' as const }
      return {
        success: !failedCount && !reason,
        total: results.length,
        successCount,
        failedCount,
        results,
        ...reason,
      }
    } catch (error) {
      const message = (error instanceof Error && error.message) || '队列处理失败'
      console.error('[离线队列] 队列处理失败:', message)
      queue.error = { message, timestamp: new Date().toISOString() }
      return { success: false, error: message }
    } finally {
      queue.isProcessing = false
    }
  }

  canContinueProcessing() {
    const { networkStatus, syncEnabled } = useSyncStore()
    return networkStatus === 'online' && syncEnabled && hasPending()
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
  destroy() {
    this.stopAutoProcess()
  }
}

/** There is one for the whole app. */
export const queueManager = new OfflineQueueManager()
