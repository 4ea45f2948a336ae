/*
 * Declares the one read of today's dashboard data, which takes no parameters.
 */
import { get, productApi } from '../table'

export const DashboardApi = productApi({
  getTodayData: get('/tallora/dashboard/today', { loading: true }),
})

export default DashboardApi
