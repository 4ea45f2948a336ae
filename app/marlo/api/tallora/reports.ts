import { del, fields, get, post, productApi } from '../table'

export const ReportsApi = productApi({
  getReportsList: get('/tallora/reports/list', { query: fields, loading: true }),
  generateWeeklyReport: post('/tallora/reports/weekly', { body: ['startDate', 'endDate'], loading: true }),
  generateMonthlyReport: post('/tallora/reports/monthly', { body: ['year', 'month'], loading: true }),
  getReportDetail: get('/tallora/reports/<id>', { loading: true }),
  shareReport: post('/tallora/reports/<id>/share', { loading: true }),
  deleteReport: del('/tallora/reports/<id>', { loading: true }),
  exportReport: post('/tallora/reports/<id>/export', { body: ['format'], loading: true }),
})

export default ReportsApi
