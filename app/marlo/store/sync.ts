/*
 * Keeps what the app knows about synchronising: status, progress, the last error, conflicts and
 * past runs. The actions only note what callers report; none of them sends or fetches data. The
 * last sync time, the data versions and the enabled switch are also written to device storage by
 * their setters, and `restoreFromStorage` reads them back when it is called. All other state lives
 * in memory.
 */
import { defineStore } from 'pinia'
import { timeAgo } from '#core/date'
import { syncedKinds } from '#core/kinds'
import type { Id } from '#core/value'
import { isRecord, percentOf, sameId } from '#core/value'
import { now } from '@/marlo/helper/today'
import { shown } from '@/marlo/offline/outbox'
import { getStorageSync, setStorageSync } from './storage'

export { getDeviceId } from '@/marlo/offline/device-id'

export type SyncStatus = 'idle' | 'syncing' | 'success' | 'error' | 'conflict'
export type SyncErrorType = 'network_error' | 'auth_error' | 'server_error' | 'conflict_error'
type NetworkStatus = 'online' | 'offline'

export interface SyncRecord {
  timestamp: string
  success: boolean
  dataTypes?: readonly string[]
  strategy?: string
  total?: number
  failedCount?: number
  error?: string
}
export interface Conflict {
  id: Id
  resolved?: boolean
  resolvedAt?: string
}

/**
 * The data types are the keys of `syncedKinds`, so a kind added there appears here too.
 */
export const syncConfig = {
  syncInterval: 3000,
  retryConfig: { maxAttempts: 5, retryDelay: 500, backoffMultiplier: 2, maxRetryDelay: 30_000 },
  dataTypes: Object.keys(syncedKinds),
}

/**
 * A function, so that each call makes new arrays and objects. `addConflict` pushes into the
 * present array, and a shared one would carry old conflicts through a reset.
 */
const initial = () => ({
  syncStatus: 'idle' as SyncStatus,
  lastSyncTime: null as string | null,
  /** The version of each kind of data that the device holds. */
  dataVersion: {} as Record<string, number>,
  conflicts: [] as Conflict[],
  /** Newest first, 100 at most. */
  syncHistory: [] as SyncRecord[],
  syncEnabled: true,
  autoSync: true,
  networkStatus: 'online' as NetworkStatus,
  syncProgress: { current: 0, total: 0, message: '' },
  error: null as { type: SyncErrorType; message: string; timestamp: string } | null,
})

export const useSyncStore = defineStore('sync', {
  state: initial,
  getters: {
    isSyncing: state => state.syncStatus === 'syncing',
    hasConflicts: state => state.conflicts.length > 0,
    // `autoSync` has no say here: it is a separate switch.
    canSync: state => state.syncEnabled && state.syncStatus !== 'syncing' && state.networkStatus === 'online',
    pendingConflicts: state => state.conflicts.filter(conflict => !conflict.resolved).length,
    // Counted from the outbox, not from this store's state; changes marked as failed are left out.
    pendingChangesCount: () => shown.value.changes.filter(({ status }) => status !== 'failed').length,
    progressPercent: ({ syncProgress: { current, total } }) => percentOf(current, total),
    lastSyncText: ({ lastSyncTime }) => (lastSyncTime ? timeAgo(Date.parse(lastSyncTime), now.value) : '从未同步'),
  },
  actions: {
    setSyncStatus(status: SyncStatus) {
      this.syncStatus = status
    },
    setLastSyncTime(time: string) {
      this.lastSyncTime = time
      setStorageSync('tallora_last_sync_time', time)
    },
    // Stored as JSON text, unlike the other two values. `restoreFromStorage` accepts only a string
    // here, so both sides have to change together.
    setDataVersion(version: Record<string, number>) {
      this.dataVersion = version
      setStorageSync('tallora_data_version', JSON.stringify(version))
    },
    setConflicts(list: Conflict[]) {
      this.conflicts = list
    },
    addConflict(conflict: Conflict) {
      this.conflicts.push(conflict)
    },
    // Marks the first match and leaves it in the list until `clearResolvedConflicts`. An unknown
    // id changes nothing.
    resolveConflict(id: Id) {
      const conflict = this.conflicts.find(each => sameId(each.id, id))
      if (conflict) Object.assign(conflict, { resolved: true, resolvedAt: new Date().toISOString() })
    },
    clearResolvedConflicts() {
      this.conflicts = this.conflicts.filter(conflict => !conflict.resolved)
    },
    setSyncHistory(list: SyncRecord[]) {
      this.syncHistory = list
    },
    // With 100 records present, the new one goes in front and the oldest falls off the end.
    addSyncRecord(record: SyncRecord) {
      this.syncHistory = [record, ...this.syncHistory].slice(0, 100)
    },
    setSyncEnabled(enabled: boolean) {
      this.syncEnabled = enabled
      setStorageSync('tallora_sync_enabled', enabled)
    },
    setAutoSync(enabled: boolean) {
      this.autoSync = enabled
    },
    setNetworkStatus(status: NetworkStatus) {
      this.networkStatus = status
    },
    setSyncProgress(current: number, total: number, message = '') {
      this.syncProgress = { current, total, message }
    },
    // An error also moves the status to 'error'. Clearing it, here with null or through
    // `clearError`, leaves the status alone.
    setError(error: { type: SyncErrorType; message: string; timestamp: string } | null) {
      this.error = error
      if (error) this.syncStatus = 'error'
    },
    clearError() {
      this.error = null
    },
    // Each value is taken only if its type fits, so a missing one keeps the present state. The
    // switch is tested by type because a stored false has to count. The versions come last since
    // parsing them can throw, and by then the other two are in place.
    restoreFromStorage() {
      try {
        const time = getStorageSync('tallora_last_sync_time')
        if (typeof time === 'string' && time) this.lastSyncTime = time
        const enabled = getStorageSync('tallora_sync_enabled')
        if (typeof enabled === 'boolean') this.syncEnabled = enabled
        const version = getStorageSync('tallora_data_version')
        const parsed: unknown = typeof version === 'string' ? JSON.parse(version) : undefined
        if (isRecord(parsed)) this.dataVersion = parsed as Record<string, number>
      } catch {} // what was read so far stays
    },
    // Resets memory only; the stored values stay and a later `restoreFromStorage` brings them
    // back.
    resetState() {
      Object.assign(this, initial())
    },
  },
})

export default useSyncStore
