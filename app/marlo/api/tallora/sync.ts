/*
 * Moves data between the device and the cloud: whole uploads and downloads, changes since a
 * version, changes made offline, and the conflicts and history that follow. Calls with loading off
 * ask the table for no loading display, while the others bring a text of their own.
 * submitOfflineChanges adds the device id from storage by itself; processPendingChanges expects
 * its caller to pass one.
 */
import { getStorageSync } from '@/marlo/store/storage'
import { del, fields, get, post, productApi } from '../table'

/**
 * Timeouts are set by call: 5000 for checkNetwork, 10000 for syncChange, 30000 for the batch calls
 * and 60000 for processPendingChanges. Calls without one are left to the default.
 */
export const SyncApi = productApi({
  getCloudVersion: get('/tallora/sync/version', { loading: false }),
  uploadData: post('/tallora/sync/upload', { body: fields, loading: '正在上传...' }),
  downloadData: get('/tallora/sync/download', { query: fields, loading: '正在下载...' }),
  getConflicts: get('/tallora/sync/conflicts', { loading: false }),
  resolveConflict: post('/tallora/sync/conflict/<id>/resolve', { body: fields, loading: '正在处理...' }),
  batchSync: post('/tallora/sync/batch', { body: fields, loading: '正在同步...', timeout: 30000 }),
  getSyncHistory: get('/tallora/sync/history', { query: fields }),
  deleteCloudData: del('/tallora/sync/data', { loading: '正在删除...' }),
  checkNetwork: get('/tallora/sync/ping', { loading: false, timeout: 5000 }),
  getDeltaChanges: get('/tallora/sync/delta', { query: ['sinceVersion'], loading: '正在获取变更...' }),
  applyDeltaChanges: post('/tallora/sync/delta/apply', { body: fields, loading: '正在同步变更...' }),
  syncChange: post('/tallora/sync/change', { body: fields, loading: false, timeout: 10000 }),
  submitOfflineChanges: post('/tallora/sync/offline-changes', {
    body: ['changes'],
    // Storage is read on each call, not when the module loads, so an id stored later is picked up.
    // Coming after the spread, it replaces any deviceId in the given fields; the fallback applies
    // only to null or undefined.
    sends: given => ({ ...given, deviceId: getStorageSync('tallora_device_id') ?? '' }),
    loading: '正在提交离线变更...',
    timeout: 30000,
  }),
  processPendingChanges: post('/tallora/sync/process-pending', {
    body: ['deviceId'],
    loading: '正在同步离线变更...',
    timeout: 60000,
  }),
  giveBack: post('/tallora/sync/give-back', { body: ['dataType', 'records'], loading: false, timeout: 30_000 }),
  getPendingChangesCount: get('/tallora/sync/pending-count', { loading: false }),
  getAuditTrail: get('/tallora/sync/audit-trail', { query: fields, loading: '正在获取审计轨迹...' }),
})

export default SyncApi
