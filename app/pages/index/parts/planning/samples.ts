import { reactive } from 'vue'
import { addDays } from '#core/date'
import { firstFiveYearPlan, normalizeFiveYearPlan } from '#core/five-year'
import { normalizePlan, type Plan } from '#core/plan'
import { type PlanKind, type PlanPeriod, periodOf } from '#core/plan-period'
import { today } from '@/marlo/helper/today'
import { sampleRecords } from '@/marlo/store/samples'

const samples: [id: string, title: string, note?: string, completed?: boolean][] = [
  ['demo-week-1', '完成季度OKR报告', '包含数据分析与可视化'],
  ['demo-week-2', '学习 React 新特性', '', true],
  ['demo-week-3', '制定团队月度计划'],
  ['demo-week-overdue', '上周遗留任务'],
  ['demo-month-1', '健身计划 · 每周3次'],
  ['demo-month-2', '减少碳水摄入', '配合间歇性断食'],
  ['demo-year-1', '阅读12本书', '已读 3/12'],
  ['demo-year-2', '学习一门新技能'],
  ['demo-fiveyear-1', '副业收入突破月5000'],
  ['demo-fiveyear-2', '购置一套房产'],
]

/** In place of the stores for those who aren't signed in. */
export function sampleStore() {
  const normalize = (value: unknown) => normalizePlan(value, today.value)
  const plans = samples.map(([id, title, note, completed]) => {
    // The middle part of the id is the kind: 'demo-week-1' gives 'week'. A new sample must keep
    // this pattern.
    const type = id.split('-')[1] as PlanKind
    // Seven days back lands in the week before, whatever weekday it is today.
    const day = id.endsWith('overdue') ? addDays(today.value, -7) : today.value
    const { start, end, cycle } = periodOf(type, day, firstFiveYearPlan)
    return normalize({ id, title, note, completed, type, startDate: start, endDate: end, cycle })
  })
  const samplePlans = sampleRecords(plans, normalize)
  const { update } = samplePlans
  return reactive({
    ...samplePlans,
    // Nothing has to be fetched, so opening succeeds at once.
    openList: async () => true,
    toggle: ({ id, completed }: Plan) => update({ id, completed: !completed }),
    postpone: ({ id }: Plan, { start, end, cycle }: PlanPeriod) =>
      update({ id, startDate: start, endDate: end, cycle, isOverdue: false }),
  })
}
export const sampleYears = () =>
  reactive({
    ...sampleRecords([firstFiveYearPlan], normalizeFiveYearPlan),
    openList: async () => true,
    loading: false,
  })
