/*
 * Ties the insight calls to their routes. Everything here is a GET except markAsRead, a PUT that
 * names its insight by id in the query. The analysis, anomaly and prediction replies are typed
 * from the core insight types, so a changed shape there reaches the callers of this table.
 */
import type { AnomalyReport, GoalPrediction, ProductivityAnalysis } from '#core/insight'
import { fields, get, of, productApi, put } from '../table'

export const InsightsApi = productApi({
  getInsightsList: get('/tallora/insights/list', { query: fields }),
  getInsightsStats: get('/tallora/insights/stats', { reply: of<{ total: number; unread: number; read: number }> }),
  markAsRead: put('/tallora/insights/mark-read', { query: ['id'] }),
  getProductivityAnalysis: get('/tallora/insights/productivity', { reply: of<ProductivityAnalysis> }),
  getAnomalies: get('/tallora/insights/anomalies', { reply: of<AnomalyReport> }),
  getGoalsPrediction: get('/tallora/insights/goals-prediction', { reply: of<GoalPrediction[]> }),
})

export default InsightsApi
