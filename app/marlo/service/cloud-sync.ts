// Starts the offline machinery and runs the sync: the change queue is replayed and the outcome told. Beside that, the
// device's and the server's versions of the data can be compared and brought together.
import { isTempId, syncedKinds } from '#core/change'
import type { Envelope, Fields, Id } from '#core/value'
import { fieldsOf, isRecord, listOf, textOf } from '#core/value'
import { SyncApi } from '@/marlo/api/tallora/sync'
import { kinds } from '@/marlo/offline/kinds'
import { userChanged } from '@/marlo/seams'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { type Conflict, getDeviceId, type SyncErrorType, syncConfig, useSyncStore } from '@/marlo/store/sync'
import { toast } from '@/phone/feedback'
import { queueManager, type ReplayResult } from './offline-queue-manager'

type Versions = Record<string, number>
type Operation = 'create' | 'update' | 'delete'

/** What this device changed, for the exchange of changes since a version. */
interface ChangeLogEntry {
  id: string
  dataType: string
  operation: Operation
  dataId: Id
  data: Fields | null
  deviceId: string
  timestamp: number
  synced: boolean
}
interface LocalData {
  deviceId: string
  version: Versions
  data: Record<string, readonly object[]>
}
type Strategy = 'full_upload' | 'full_download' | 'delta_sync' | 'merge'

const logKey = 'sync_change_logs'
const listOfType = (dataType: string) => {
  const kind = syncedKinds[dataType]
  return kind && kinds.get(kind)
}

const messageOf = (error: unknown) => textOf(Object(error).message)
/** The data of a reply that succeeded; throws what the server said otherwise. */
function dataOf(reply: Envelope | false, failure: string): unknown {
  if (reply && reply.code === 0) return reply.data
  const told = reply ? reply.msg || fieldsOf(reply.data).message : ''
  throw new Error(typeof told === 'string' && told ? told : failure)
}

const errorTexts: Partial<Record<SyncErrorType, string>> = {
  network_error: '网络连接失败',
  auth_error: '登录已过期，请重新登录',
  server_error: '服务器错误，请稍后重试',
}

export class CloudSyncService {
  readonly deviceId = getDeviceId()
  private syncTimer: ReturnType<typeof setInterval> | undefined
  private cleanupTimer: ReturnType<typeof setInterval> | undefined

  /** Once a run, when the app has started. */
  async init() {
    await queueManager.init()
    const { autoSync, syncEnabled } = useSyncStore()
    if (autoSync && syncEnabled) {
      queueManager.stopAutoProcess() // the sync replays as often, and tells of it
      this.startAutoSync()
    }
    this.startCleanupTask()
    userChanged.join(() => {
      useSyncStore().restoreFromStorage()
      this.changeLogs = this.loadChangeLogs()
    })
  }

  startAutoSync() {
    this.stopAutoSync()
    // with nothing to send there is nothing to tell either
    this.syncTimer = setInterval(
      () => queueManager.isDue() && void this.sync({ isQuiet: true }),
      syncConfig.syncInterval,
    )
  }
  stopAutoSync() {
    clearInterval(this.syncTimer)
  }
  startCleanupTask() {
    clearInterval(this.cleanupTimer)
    this.cleanupTimer = setInterval(() => this.cleanupOldSyncedChanges(), 3_600_000)
  }
  destroy() {
    this.stopAutoSync()
    clearInterval(this.cleanupTimer)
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

  getDataByType(dataType: string) {
    const stamps = this.changeLogs.filter(entry => entry.dataType === dataType).map(entry => entry.timestamp)
    return { items: listOfType(dataType)?.read() ?? [], version: Math.max(0, ...stamps) }
  }
  getDataCount(dataType: string) {
    return this.getDataByType(dataType).items.length
  }

  /** What this device holds. Records that wait in the queue are left to it. */
  async collectLocalData(): Promise<LocalData> {
    const store = useSyncStore()
    const total = syncConfig.dataTypes.reduce((sum, dataType) => sum + this.getDataCount(dataType), 0)
    store.setSyncProgress(0, total, '收集本地数据...')
    const collected: LocalData = { deviceId: this.deviceId, version: {}, data: {} }
    let count = 0
    for (const dataType of syncConfig.dataTypes) {
      const { items, version } = this.getDataByType(dataType)
      collected.data[dataType] = items.map(fieldsOf).filter(({ id }) => !isTempId(id))
      collected.version[dataType] = version
      count += items.length
      store.setSyncProgress(count, total, `已收集 ${dataType} (${count}/${total})`)
    }
    return collected
  }

  /** Repeats a call that throws, as long as a later try may fare better. */
  async retryApiCall<T>(
    call: () => Promise<T>,
    _caption = '',
    {
      maxAttempts = syncConfig.retryConfig.maxAttempts,
      initialDelay = syncConfig.retryConfig.retryDelay,
      backoffMultiplier = syncConfig.retryConfig.backoffMultiplier,
      maxRetryDelay = syncConfig.retryConfig.maxRetryDelay,
    } = {},
  ): Promise<T> {
    let delay = initialDelay
    for (let attempt = 1; ; attempt++) {
      try {
        return await call()
      } catch (error) {
        if (attempt >= maxAttempts || !this.isRetryableError(error)) throw error
        await new Promise(done => setTimeout(done, delay))
        delay = Math.min(delay * backoffMultiplier, maxRetryDelay)
      }
    }
  }
  isRetryableError(error: unknown) {
    const status = Number(Object(error).statusCode)
    return (
      /network|timeout|ETIMEDOUT|ECONNRESET|ENOTFOUND|ECONNREFUSED/.test(messageOf(error)) ||
      (status >= 500 && status < 600) ||
      status === 429 ||
      status === 408
    )
  }

  async getCloudVersion(): Promise<Versions> {
    try {
      const reply = await this.retryApiCall(() => SyncApi.getCloudVersion(), 'version')
      return reply && reply.code === 0 ? (fieldsOf(reply.data) as Versions) : {}
    } catch (error) {
      const texts: Record<string, string> = { 404: '同步功能暂未开放', 401: '请先登录', 500: '服务器错误，请稍后重试' }
      toast(texts[Object(error).statusCode] ?? '网络连接失败', { duration: 2000 })
      return {}
    }
  }

  determineSyncStrategy(device: Versions = {}, cloud: Versions = {}): Strategy {
    if (!Object.keys(cloud).length) return 'full_upload'
    if (!Object.keys(device).length) return 'full_download'
    const types = syncConfig.dataTypes
    if (types.some(type => device[type] && cloud[type] && device[type] !== cloud[type])) return 'delta_sync'
    const toUpload = types.some(type => !cloud[type])
    const toDownload = types.some(type => cloud[type] && !device[type])
    if (toDownload) return toUpload ? 'merge' : 'full_download'
    return toUpload ? 'full_upload' : 'delta_sync'
  }

  async executeSync(local: LocalData, cloud: Versions, strategy: Strategy) {
    switch (strategy) {
      case 'delta_sync':
        return this.deltaSync(local, cloud)
      case 'full_upload':
        return this.fullUpload(local)
      case 'full_download':
        return this.fullDownload(cloud)
      case 'merge':
        return this.mergeData(local)
      default:
        throw new Error('未知的同步策略')
    }
  }

  async fullUpload(local: LocalData) {
    dataOf(await this.retryApiCall(() => SyncApi.batchSync({ ...local }), 'upload'), '上传失败')
    useSyncStore().setDataVersion(local.version)
    return { action: 'uploaded', count: Object.keys(local.data).length }
  }

  async fullDownload(cloud: Versions) {
    const reply = await this.retryApiCall(() => SyncApi.downloadData({ version: cloud }), 'download')
    const data = dataOf(reply, '下载失败')
    if (!isRecord(data)) throw new Error('下载失败')
    this.updateLocalData(data)
    useSyncStore().setDataVersion(cloud)
    return { action: 'downloaded', count: Object.keys(data).length }
  }

  async deltaSync(local: LocalData, cloud: Versions) {
    const newVersion = { ...cloud }
    let downloadedCount = 0
    try {
      for (const type of syncConfig.dataTypes) {
        const [mine, theirs] = [local.version[type], cloud[type]]
        if (!mine || !theirs || theirs <= mine) continue
        const data = fieldsOf(dataOf(await SyncApi.getDeltaChanges(mine), '下载失败'))
        const changes = listOf(data[type] ?? data.changes)
        if (!changes.length) continue
        this.applyDeltaChanges(type, changes)
        downloadedCount += changes.length
        newVersion[type] = Number(data.newVersion) || theirs
      }
    } catch {
      return this.fullDownload(cloud)
    }
    let uploadedCount = 0
    const upload = this.collectLocalChanges(local.version, cloud)
    // what is logged while the upload runs isn't part of it
    const entries = this.getUnsyncedChanges().filter(entry => entry.dataType in upload)
    if (entries.length) {
      const reply = await SyncApi.applyDeltaChanges(upload)
      if (reply && reply.code === 0) {
        const data = fieldsOf(reply.data)
        uploadedCount = Number(data.appliedCount) || 0
        this.markChangesAsSynced(entries.map(entry => entry.id))
        Object.assign(newVersion, fieldsOf(data.newVersion))
      }
    }
    useSyncStore().setDataVersion(newVersion)
    return { action: 'delta_synced', downloadedCount, uploadedCount, newVersion }
  }

  async mergeData(local: LocalData) {
    const store = useSyncStore()
    const data = dataOf(await SyncApi.batchSync({ ...local }), '合并失败')
    if (!isRecord(data)) throw new Error('合并失败')
    const conflicts = listOf(data.conflicts) as Conflict[]
    if (conflicts.length) {
      store.setConflicts(conflicts)
      store.setSyncStatus('conflict')
      return { action: 'merge', hasConflicts: true, conflicts }
    }
    this.updateLocalData(fieldsOf(data.mergedData))
    store.setDataVersion(fieldsOf(data.newVersion) as Versions)
    return { action: 'merged', hasConflicts: false }
  }

  async resolveConflict(conflictId: Id, resolution: { action: 'use_local' | 'use_remote' }) {
    const store = useSyncStore()
    try {
      const data = fieldsOf(dataOf(await SyncApi.resolveConflict(conflictId, { ...resolution }), '解决冲突失败'))
      store.resolveConflict(conflictId)
      if (resolution.action === 'use_remote') this.updateLocalData(fieldsOf(data.updatedData))
      if (!store.pendingConflicts) {
        store.clearResolvedConflicts()
        store.setSyncStatus('success')
      }
      return { success: true }
    } catch (error) {
      return { success: false, error: messageOf(error) }
    }
  }

  applyDeltaChanges(dataType: string, changes: readonly unknown[]) {
    const list = listOfType(dataType)
    if (!list) return
    const records = list.read().map(fieldsOf)
    for (const { id, operation, data } of changes.map(fieldsOf)) {
      const at = records.findIndex(record => record.id === id)
      if (operation === 'delete') at >= 0 && records.splice(at, 1)
      else if (operation === 'create' || operation === 'update')
        records.splice(at < 0 ? records.length : at, at < 0 ? 0 : 1, fieldsOf(data))
    }
    list.replace(records)
  }
  updateLocalData(data: Fields) {
    for (const [dataType, records] of Object.entries(data)) this.updateDataByType(dataType, listOf(records))
  }
  updateDataByType(dataType: string, records: readonly unknown[]) {
    listOfType(dataType)?.replace(records.map(fieldsOf))
  }

  collectLocalChanges(device: Versions, cloud: Versions) {
    const upload: Record<string, { version: number | undefined; changes: Fields[] }> = {}
    for (const type of syncConfig.dataTypes) {
      const entries = this.getUnsyncedChanges().filter(entry => entry.dataType === type)
      if (!entries.length || (cloud[type] && (device[type] ?? 0) <= cloud[type])) continue
      const changes = entries.map(({ dataId: id, operation, data, timestamp }) => ({ id, operation, data, timestamp }))
      upload[type] = { version: device[type], changes }
    }
    return upload
  }

  private changeLogs = this.loadChangeLogs()

  loadChangeLogs(): ChangeLogEntry[] {
    try {
      const text = getStorageSync(logKey)
      return typeof text === 'string' ? (listOf(JSON.parse(text)) as ChangeLogEntry[]) : []
    } catch {
      return []
    }
  }
  saveChangeLogs() {
    try {
      setStorageSync(logKey, JSON.stringify(this.changeLogs))
    } catch {} // the log only spares a full download
  }
  logChange(dataType: string, operation: Operation, dataId: Id, data: Fields | null = null) {
    const timestamp = Date.now()
    const { deviceId } = this
    const id = [deviceId, timestamp, dataType, dataId, operation].join('_')
    this.changeLogs.push({ id, dataType, operation, dataId, data, deviceId, timestamp, synced: false })
    this.saveChangeLogs()
  }
  logCreate(dataType: string, record?: Fields) {
    if (record?.id) this.logChange(dataType, 'create', record.id as Id, record)
  }
  logUpdate(dataType: string, record?: Fields) {
    if (record?.id) this.logChange(dataType, 'update', record.id as Id, record)
  }
  logDelete(dataType: string, id?: Id, data: Fields | null = null) {
    if (id) this.logChange(dataType, 'delete', id, data)
  }
  batchLogChanges(changes: { dataType: string; operation: Operation; dataId: Id; data?: Fields | null }[]) {
    for (const { dataType, operation, dataId, data } of changes) this.logChange(dataType, operation, dataId, data)
  }
  getLocalVersion() {
    return Math.max(0, ...this.changeLogs.map(entry => entry.timestamp))
  }
  getUnsyncedChanges() {
    return this.changeLogs.filter(entry => !entry.synced)
  }
  markChangesAsSynced(ids: readonly string[]) {
    const marked = this.getUnsyncedChanges().filter(entry => ids.includes(entry.id))
    for (const entry of marked) entry.synced = true
    if (marked.length) this.saveChangeLogs()
    return marked.length
  }
  cleanupOldSyncedChanges() {
    const synced = this.changeLogs.filter(entry => entry.synced).sort((a, b) => b.timestamp - a.timestamp)
    if (synced.length <= 100) return
    const old = new Set(synced.slice(100))
    this.changeLogs = this.changeLogs.filter(entry => !old.has(entry))
    this.saveChangeLogs()
  }
  getChangeStats() {
    const { changeLogs } = this
    const unsynced = this.getUnsyncedChanges().length
    const byType: Record<string, number> = {}
    const byOperation = { create: 0, update: 0, delete: 0 }
    for (const { dataType, operation } of changeLogs) {
      byType[dataType] = (byType[dataType] ?? 0) + 1
      if (operation in byOperation) byOperation[operation]++
    }
    return { total: changeLogs.length, unsynced, synced: changeLogs.length - unsynced, byType, byOperation }
  }
}

export const cloudSync = new CloudSyncService()
export default cloudSync
