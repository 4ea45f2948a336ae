// The five-year plans that a user divides his time into. Their years may overlap.
import { within } from './fields'
import { limited, limitTexts, takes } from './limits'
import type { Plan } from './plan'
import { spanPeriod, type YearSpan, yearOf } from './plan-period'
import { cleaned, fieldsOf, type Id, idOf, sameId, textOf, toInteger } from './value'

export interface FiveYearPlan extends YearSpan {
  id: Id
  /** What the device that made it called it. */
  tempId?: string
  /** "一五计划" */
  label: string
  remark: string
}

const fiveYearTexts = limitTexts('fiveYearPlan', {
  label: { name: '名称', longest: 20 },
  remark: { name: '备注', longest: 200 },
})

const year = within(1900, 2200)
export const fiveYearFields = takes('fiveYearPlan', {
  label: limited(fiveYearTexts.label).required,
  startYear: year.named('开始年份').required,
  endYear: year.named('结束年份').required,
  remark: limited(fiveYearTexts.remark),
})

/** Every user begins with this one. Every device knows it by this id. */
export const firstFiveYearPlan: FiveYearPlan = {
  id: 'temp_5y-1',
  label: '一五计划',
  startYear: 2026,
  endYear: 2031,
  remark: '',
}
/** Counts where he has deleted all of them. */
const noFiveYearPlan: FiveYearPlan = { ...firstFiveYearPlan, id: '', label: '五年规划' }

export const fiveYearLabels = [...'一二三四五六七八九'].map(numeral => `${numeral}五计划`)
/** "一五规划": the same in the words of the page. */
export const asPlanning = (label: string) => label.replace('计划', '规划')

export function normalizeFiveYearPlan(value: unknown): FiveYearPlan {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    label: textOf(record.label),
    startYear: toInteger(record.startYear),
    endYear: toInteger(record.endYear),
    remark: textOf(record.remark),
  })
}

/** The one that was chosen, by any of its ids; the first, once that is gone. */
export const selectedOf = (plans: readonly FiveYearPlan[], id: Id) =>
  plans.find(plan => sameId(plan.id, id) || sameId(plan.tempId, id)) ?? plans[0] ?? noFiveYearPlan

/** The first one that holds the day's year. */
export const fiveYearPlanOf = (plans: readonly FiveYearPlan[], day: string) =>
  plans.find(({ startYear, endYear }) => startYear <= yearOf(day) && yearOf(day) <= endYear)

const isSameSpan = (a: YearSpan, b: YearSpan) => a.startYear === b.startYear && a.endYear === b.endYear

/**
 * The five-year plan that a plan belongs to. One made for five years says itself for which, and stays with them when
 * their end is moved; any other plan belongs where its first day lies.
 */
export function fiveYearsOf(
  { type, cycle, startDate }: Pick<Plan, 'type' | 'cycle' | 'startDate'>,
  plans: readonly FiveYearPlan[],
  selected: FiveYearPlan,
) {
  const own = type === 'fiveyear' ? [selected, ...plans] : []
  return (
    own.find(span => spanPeriod(span).cycle === cycle) ??
    own.find(span => span.startYear === yearOf(startDate)) ??
    fiveYearPlanOf(plans, startDate) ??
    selected
  )
}

export const isInFiveYears = (plan: Plan, plans: readonly FiveYearPlan[], selected: FiveYearPlan) =>
  isSameSpan(fiveYearsOf(plan, plans, selected), selected)
