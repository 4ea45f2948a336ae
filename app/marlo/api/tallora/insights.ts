import { del, fields, get, productApi, put } from '../table'

export const InsightsApi = productApi({
  getWeeklyInsights: get('/tallora/insights/weekly', { query: fields }),
  getProductivityAnalysis: get('/tallora/insights/productivity', { query: fields }),
  getGoalsPrediction: get('/tallora/insights/goals-prediction'),
  getAnomalies: get('/tallora/insights/anomalies', { query: fields }),
  getSchedulingRecommendations: get('/tallora/insights/scheduling', { query: fields }),
  getRecommendations: get('/tallora/insights/recommendations', { query: fields }),
  getInsightsList: get('/tallora/insights/list', { query: fields }),
  getUnreadInsights: get('/tallora/insights/unread'),
  getInsightsByType: get('/tallora/insights/list-by-type', { query: ['type'] }),
  getRecentInsights: get('/tallora/insights/recent', { query: ['days'] }),
  countUnreadInsights: get('/tallora/insights/count-unread'),
  getInsightsStats: get('/tallora/insights/stats', { loading: false, silent: true }),
  markAsRead: put('/tallora/insights/mark-read', { query: ['id'] }),
  markAllAsRead: put('/tallora/insights/mark-all-read', { toast: '已标记所有为已读' }),
  archiveInsight: del('/tallora/insights/archive', { query: ['id'], toast: '已归档' }),
  deleteInsight: del('/tallora/insights/delete', { query: ['id'], toast: '已删除' }),
})

export default InsightsApi
