/*
 * Stores five-year plans, at most 1000, usable offline and begun with one ready plan, behind the
 * standard record routes.
 */
import { firstFiveYearPlan, fiveYearFields } from '#core/five-year'
import { makeOnce } from '../firsts'
import { records } from '../records'
import { routes } from '../routes'

const plans = records('fiveYearPlan', fiveYearFields, {
  offline: true,
  most: 1000,
  title: plan => plan.label,
  makeFirst: user => makeOnce(user, plans, [firstFiveYearPlan]),
})

export default routes('/tallora/plan/five-year', plans.crud)
