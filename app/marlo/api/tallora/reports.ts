import { del, fields, get, of, post, productApi } from '../table'

export const ReportsApi = productApi({
  getReportsList: get('/tallora/reports/list', { query: fields }),
  generateWeeklyReport: post('/tallora/reports/weekly', { body: ['startDate', 'endDate'], loading: true }),
  generateMonthlyReport: post('/tallora/reports/monthly', { body: ['year', 'month'], loading: true }),
  getReportDetail: get('/tallora/reports/<id>', { loading: true }),
  /** By a link, for whoever has it. */
  getSharedReport: get('/tallora/reports/shared/<token>', { auth: false }),
  /** Answers the token of its link, the same each time: without an answer there is nothing to pass on. */
  shareReport: post('/tallora/reports/<id>/share', { loading: true, reply: of<string>, outcome: false }),
  deleteReport: del('/tallora/reports/<id>', { loading: true }),
})

export default ReportsApi
