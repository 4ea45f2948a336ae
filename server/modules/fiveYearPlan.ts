import { firstFiveYearPlan } from '#core/five-year'
import { text, within } from '../fields'
import { makeOnce } from '../firsts'
import { records } from '../records'
import { routes } from '../routes'

const year = within(1900, 2200)

const plans = records(
  'fiveYearPlan',
  {
    label: text(20).named('名称').required.byHand,
    startYear: year.named('开始年份').required,
    endYear: year.named('结束年份').required,
    remark: text(200).named('备注').byHand,
  },
  {
    offline: true,
    title: plan => plan.label,
    makeFirst: user => makeOnce(user, plans, [firstFiveYearPlan]),
  },
)

export default routes('/tallora/plan/five-year', plans.crud)
