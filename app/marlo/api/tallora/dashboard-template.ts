import { recordApi } from '../table'

/** The dashboards that users make. Their templates, and what their charts show, stand in core. */
export const DashboardTemplateApi = recordApi('/tallora/dashboard/custom')

export default DashboardTemplateApi
