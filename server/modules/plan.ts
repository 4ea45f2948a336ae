/*
 * Stores plans through the common record routes and adds a lookup by cycle, completing and
 * postponing. The last two are updates of the record like any other, made through `plans.device`.
 */
import { planFields, planKinds, planStatus } from '#core/plan'
import { periodOfCycle } from '#core/plan-period'
import { id } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

/**
 * Relies on the order of `planKinds`: week, month, year. Another order would file the counts below
 * under the wrong names.
 */
const [week, month, year] = planKinds.map(({ planType }) => planType)

const plans = records('plan', planFields, {
  offline: true,
  counts: { weekPlan: { planType: week! }, monthPlan: { planType: month! }, yearPlan: { planType: year! } },
})
const { planType, planCycle } = plans.fields

/** Lists hold the plans of all kinds: some show among those of another one. */
export default routes('/tallora/plan', plans.crud, {
  'GET /list-by-type-cycle': {
    query: { planType, planCycle },
    run: ({ user, query }) => plans.each(user, query),
  },
  'PUT /complete': {
    query: { id },
    run: ({ user, query }) => plans.device.update(user, query.id, { status: planStatus.completed }),
  },
  'PUT /postpone': {
    query: { id, newPlanCycle: planCycle.required },
    run: ({ user, query }) => {
      // The dates are derived from the cycle, so the three can't drift apart: 2025-W53 brings
      // 2025-12-29 and 2026-01-04. A cycle that yields no dates is refused before anything is
      // written.
      const { start, end, cycle } = periodOfCycle(query.newPlanCycle) ?? refuse('规划周期不正确')
      return plans.device.update(user, query.id, { planCycle: cycle, startDate: start, endDate: end })
    },
  },
})
