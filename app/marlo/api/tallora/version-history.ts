/*
 * Reads, compares and restores stored versions of a record. A record is identified by dataType and
 * dataId together, and getVersion adds the version number to them. getVersionHistoryByPath puts
 * the pair in the path and getVersionHistory in the query. The diff is a POST because its fields
 * travel in the body, and it has outcome turned off, unlike restoring.
 */
import { del, fields, get, post, productApi } from '../table'

export const VersionHistoryApi = productApi({
  getVersionHistoryByPath: get('/tallora/version-history/<dataType>/<dataId>', { loading: false }),
  getVersionHistory: get('/tallora/version-history/list', {
    query: ['dataType', 'dataId'],
    loading: '正在加载版本历史...',
  }),
  getVersionHistoryPage: get('/tallora/version-history/page', { query: fields, loading: '正在加载版本历史...' }),
  getVersionDiff: post('/tallora/version-history/diff', { body: fields, loading: '正在计算差异...', outcome: false }),
  restoreVersion: post('/tallora/version-history/restore', { body: fields, loading: '正在恢复版本...' }),
  cleanupOldVersions: del('/tallora/version-history/cleanup', { body: fields, loading: '正在清理旧版本...' }),
  getLatestVersion: get('/tallora/version-history/latest', { query: ['dataType', 'dataId'], loading: false }),
  getVersion: get('/tallora/version-history/version', { query: ['dataType', 'dataId', 'version'], loading: false }),
})

export default VersionHistoryApi
