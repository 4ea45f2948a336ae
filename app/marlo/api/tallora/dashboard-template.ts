import { del, fields, get, post, productApi, put } from '../table'

/** Dashboard templates, and the dashboards that users make of them. */
export const DashboardTemplateApi = productApi({
  getDashboardTemplates: get('/tallora/dashboard/templates', { query: ['category?'], loading: true }),
  getDashboardTemplate: get('/tallora/dashboard/templates/<templateId>', { loading: true }),
  applyDashboardTemplate: post('/tallora/dashboard/templates/apply', {
    body: ['templateId', 'dashboardName'],
    loading: true,
  }),
  createCustomDashboard: post('/tallora/dashboard/custom', { body: fields, loading: true }),
  updateCustomDashboard: put('/tallora/dashboard/custom/<dashboardId>', { body: fields, loading: true }),
  deleteCustomDashboard: del('/tallora/dashboard/custom/<dashboardId>', { loading: true }),
  getUserDashboards: get('/tallora/dashboard/custom', { loading: true }),
  getDashboardDetail: get('/tallora/dashboard/custom/<dashboardId>/detail', { loading: true }),
  getWidgetTypes: get('/tallora/dashboard/widgets/types', { loading: true }),
  addWidget: post('/tallora/dashboard/custom/<dashboardId>/widgets', { body: fields, loading: true }),
  updateWidget: put('/tallora/dashboard/custom/<dashboardId>/widgets/<widgetId>', { body: fields, loading: true }),
  deleteWidget: del('/tallora/dashboard/custom/<dashboardId>/widgets/<widgetId>', { loading: true }),
  updateWidgetPositions: put('/tallora/dashboard/custom/<dashboardId>/widgets/positions', {
    body: ['widgets'],
    loading: true,
  }),
  getWidgetData: get('/tallora/dashboard/custom/<dashboardId>/widgets/<widgetId>/data', {
    query: fields,
    loading: true,
  }),
  exportDashboardAsImage: post('/tallora/dashboard/custom/<dashboardId>/export', { body: ['format'], loading: true }),
  duplicateDashboard: post('/tallora/dashboard/custom/<dashboardId>/duplicate', { body: ['newName'], loading: true }),
  setDefaultDashboard: put('/tallora/dashboard/custom/<dashboardId>/default', { loading: true }),
})

export default DashboardTemplateApi
