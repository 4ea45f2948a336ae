import type { Fields } from '#core/value'
import { fetchFile } from '@/marlo/request/direct'
import { fields, post } from '../table'

/** Downloads answer the fetched file's local path and reject when there is none; only `exportAll` is an ordinary call. */
export const ExportApi = {
  exportTasks: (query?: Fields) => fetchFile('/tallora/export/tasks', query),
  exportDiaries: (query?: Fields) => fetchFile('/tallora/export/diaries', query),
  exportGoals: (query?: Fields) => fetchFile('/tallora/export/goals', query),
  exportAccounts: (query?: Fields) => fetchFile('/tallora/export/accounts', query),
  exportAll: post('/tallora/export/all', { body: fields, loading: '导出中...', auth: true, outcome: false }),
  exportModule: (module: string, query?: Fields) => fetchFile(`/tallora/${module}/export-excel`, query),
}

export default ExportApi
