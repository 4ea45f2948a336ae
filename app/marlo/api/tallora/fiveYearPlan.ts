/*
 * Binds the shared record calls to the route of five-year plans.
 */
import { recordApi } from '../table'

export const FiveYearPlanApi = recordApi('/tallora/plan/five-year')

export default FiveYearPlanApi
