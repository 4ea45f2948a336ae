import { planKinds, planStatus, planTexts } from '#core/plan'
import { periodOfCycle } from '#core/plan-period'
import { day, id, limited, list, number, oneOf, text, within } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

const { title, remark } = planTexts
const [week, month, year, fiveYears] = planKinds.map(({ planType }) => planType)

const plans = records(
  'plan',
  {
    title: limited(title).required,
    planType: oneOf(week!, month!, year!, fiveYears!).named('规划类型'),
    planCycle: text(20).named('规划周期'),
    startDate: day.named('开始日期'),
    endDate: day.named('结束日期'),
    targetValue: number.or(1),
    currentValue: number,
    status: oneOf(planStatus.open, planStatus.completed).named('状态'),
    remark: limited(remark),
    quadrant: within(1, 4).or(4).named('重要程度'),
    category: text(50).named('标签'),
    syncTargets: list(oneOf(...planKinds.map(({ value }) => value)), planKinds.length).named('周期同步'),
  },
  {
    offline: true,
    counts: { weekPlan: { planType: week! }, monthPlan: { planType: month! }, yearPlan: { planType: year! } },
  },
)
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
      const { start, end, cycle } = periodOfCycle(query.newPlanCycle) ?? refuse('规划周期不正确')
      return plans.device.update(user, query.id, { planCycle: cycle, startDate: start, endDate: end })
    },
  },
})
