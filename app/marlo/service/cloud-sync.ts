// Starts the offline machinery and runs the sync: what waits is sent, and the outcome told. Every write travels by
// itself, and the server settles what two devices wrote: there are no lists to compare.
import { isTempId } from '#core/change'
import { syncedKinds } from '#core/kinds'
import { fieldsOf, textOf } from '#core/value'
import { kinds } from '@/marlo/offline/kinds'
import { userChanged } from '@/marlo/seams'
import { getDeviceId, type SyncErrorType, syncConfig, useSyncStore } from '@/marlo/store/sync'
import { toast } from '@/phone/feedback'
import { queueManager, type ReplayResult } from './offline-queue-manager'

const messageOf = (error: unknown) => textOf(Object(error).message)

const errorTexts: Partial<Record<SyncErrorType, string>> = {
  network_error: '网络连接失败',
  auth_error: '登录已过期，请重新登录',
  server_error: '服务器错误，请稍后重试',
}

export class CloudSyncService {
  readonly deviceId = getDeviceId()
  private syncTimer: ReturnType<typeof setInterval> | undefined

  /** Once a run, when the app has started. */
  async init() {
    await queueManager.init()
    const { autoSync, syncEnabled } = useSyncStore()
    if (autoSync && syncEnabled) {
      queueManager.stopAutoProcess() // the sync replays as often, and tells of it
      this.startAutoSync()
    }
    userChanged.join(() => useSyncStore().restoreFromStorage())
  }

  startAutoSync() {
    this.stopAutoSync()
    // with nothing to send there is nothing to tell either
    this.syncTimer = setInterval(
      async () => (await queueManager.isDue()) && this.sync({ isQuiet: true }),
      syncConfig.syncInterval,
    )
  }
  stopAutoSync() {
    clearInterval(this.syncTimer)
  }
  destroy() {
    this.stopAutoSync()
  }

  /** `isQuiet`: nobody asked for it, so nobody is told when the server is out of reach. */
  async sync({ isQuiet = false } = {}): Promise<{
    success: boolean
    data?: ReplayResult
    reason?: 'cannot_sync'
    error?: { type: SyncErrorType; message: string }
  }> {
    const store = useSyncStore()
    if (!store.canSync) return { success: false, reason: 'cannot_sync' }
    store.setSyncStatus('syncing')
    store.clearError()
    const timestamp = () => new Date().toISOString()
    try {
      const data = await queueManager.processQueue({ isSyncing: true })
      if (data.reason === 'unanswered') throw new Error('network: no answer')
      if (data.reason) {
        store.setSyncStatus('idle')
        return { success: false, reason: 'cannot_sync' }
      }
      const { total = 0, failedCount = 0 } = data
      const success = data.success && !failedCount
      store.setSyncStatus(success ? 'success' : 'error')
      if (success) store.setLastSyncTime(timestamp())
      const { dataTypes } = syncConfig
      const strategy = 'offline-queue-replay'
      store.addSyncRecord({ timestamp: timestamp(), success, dataTypes, strategy, total, failedCount })
      return { success, data }
    } catch (error) {
      const type = this.classifyError(error)
      const message = messageOf(error) || '同步失败'
      store.setError({ type, message, timestamp: timestamp() })
      store.addSyncRecord({ timestamp: timestamp(), success: false, error: message })
      if (!isQuiet) toast(errorTexts[type] ?? '同步失败', { duration: 3000 })
      return { success: false, error: { type, message } }
    }
  }

  classifyError(error: unknown): SyncErrorType {
    const text = messageOf(error) || String(error ?? '').toLowerCase()
    if (/network|timeout/.test(text)) return 'network_error'
    if (/auth|token/.test(text)) return 'auth_error'
    return text.includes('conflict') ? 'conflict_error' : 'server_error'
  }

  /** What this device holds of a kind, and its newest version. Records that are still to be made are left out. */
  getDataByType(dataType: string) {
    const kind = syncedKinds[dataType]
    const items = [...((kind && kinds.get(kind)?.read()) ?? [])].map(fieldsOf).filter(({ id }) => !isTempId(id))
    return { items, version: Math.max(0, ...items.map(({ version }) => Number(version) || 0)) }
  }

  async collectLocalData() {
    const store = useSyncStore()
    const found = syncConfig.dataTypes.map(dataType => ({ dataType, ...this.getDataByType(dataType) }))
    const total = found.reduce((sum, { items }) => sum + items.length, 0)
    store.setSyncProgress(total, total, '收集本地数据...')
    return {
      deviceId: this.deviceId,
      version: Object.fromEntries(found.map(({ dataType, version }) => [dataType, version])),
      data: Object.fromEntries(found.map(({ dataType, items }) => [dataType, items])),
    }
  }
}

export const cloudSync = new CloudSyncService()
export default cloudSync
