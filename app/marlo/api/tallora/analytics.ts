// No page uses these calls yet.
import { fields, get, post, productApi } from '../table'

/**
 * Three reads and one post, declared as data. Only the trends call takes a module beside the
 * period, and the correlations call takes no parameter at all.
 */
export const AnalyticsApi = productApi({
  getAnalyticsDashboard: get('/tallora/dashboard/analytics', { query: ['period'], loading: true }),
  getCorrelationInsights: get('/tallora/dashboard/analytics/correlations', { loading: true }),
  getTrendData: get('/tallora/dashboard/analytics/trends', { query: ['period', 'module'], loading: true }),
  updateWidgetConfig: post('/tallora/dashboard/analytics/widgets', { body: fields, loading: true }),
})

export default AnalyticsApi
