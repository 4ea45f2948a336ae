// What the planning tab shows: the plans of one kind, by period, with the present period first.
import type { SyncState } from './change'
import type { Day } from './date'
import { asPlanning, type FiveYearPlan, fiveYearPlanOf, fiveYearsOf, isInFiveYears } from './five-year'
import { dayTitle, monthOf, monthTitle } from './month'
import { type Plan, planKindOf } from './plan'
import { type PlanKind, type PlanPeriod, periodOf, weekNumberOf, yearOf } from './plan-period'
import { compareTexts, percentOf } from './value'

export interface PlanView {
  kind: PlanKind
  today: Day
  fiveYearPlans: readonly (FiveYearPlan & SyncState)[]
  selected: FiveYearPlan
  hidesCompleted: boolean
  /** Also the open plans of periods that are over. */
  showsUnfinished: boolean
}

export interface PlanGroup {
  key: string
  title: string
  range: string
  start: Day
  plans: Plan[]
}

export const dayRange = (start: Day, end: Day) => `${dayTitle(start)} — ${dayTitle(end)}`

/** When a plan is for: one for several years says which. */
export function planRange({ type, startDate, endDate }: Plan) {
  if (!endDate) return dayTitle(startDate)
  return type === 'fiveyear' ? `${yearOf(startDate)} — ${yearOf(endDate)}` : dayRange(startDate, endDate)
}

/** What the page calls a period: in its banner, and over the plans that were made for it. */
export function periodNames(kind: PlanKind, { start, end }: PlanPeriod, { label, startYear, endYear }: FiveYearPlan) {
  const year = `${yearOf(start)}年`
  const range = dayRange(start, end)
  if (kind === 'fiveyear')
    return {
      year: `${startYear}—${endYear}年`,
      title: label,
      group: asPlanning(label),
      range: `${startYear} — ${endYear}`,
    }
  if (kind === 'year') return { year, title: year, group: year, range }
  if (kind === 'month')
    return { year, title: `${Number(start.slice(5, 7))}月`, group: monthTitle(monthOf(start)), range }
  const week = weekNumberOf(start)
  return { year, title: `第 ${week} 周`, group: `${year}/第${week}周`, range }
}

/** The period in which a plan of this kind would be made today. */
export const currentPeriod = (kind: PlanKind, { today, fiveYearPlans, selected }: PlanView) =>
  periodOf(kind, today, fiveYearPlanOf(fiveYearPlans, today) ?? selected)

/** "周规划", "二五规划" */
export const planLabel = (plan: Plan, { fiveYearPlans, selected }: PlanView) =>
  plan.type === 'fiveyear' ? asPlanning(fiveYearsOf(plan, fiveYearPlans, selected).label) : planKindOf(plan.type).text

export const shownPlans = (plans: readonly Plan[], view: PlanView) =>
  plans.filter(
    plan =>
      (plan.type === view.kind || plan.syncTargets.includes(view.kind)) &&
      (view.kind !== 'fiveyear' || isInFiveYears(plan, view.fiveYearPlans, view.selected)) &&
      !(view.hidesCompleted && plan.completed) &&
      (view.showsUnfinished || !plan.isOverdue),
  )

/** The plans of the present period, whatever of them the list hides. */
export const presentPlans = (plans: readonly Plan[], view: PlanView) => {
  const { kind, today, selected } = view
  const now = periodOf(kind, today, selected).cycle
  return shownPlans(plans, { ...view, hidesCompleted: false, showsUnfinished: true }).filter(
    ({ startDate }) => periodOf(kind, startDate || today, selected).cycle === now,
  )
}

/** How far they are; `percent` is whole. */
export function planFigures(plans: readonly Plan[]) {
  const completed = plans.filter(plan => plan.completed).length
  return { all: plans.length, completed, open: plans.length - completed, percent: percentOf(completed, plans.length) }
}

/** Pinned ones first, then what is still to be done. */
export function groupPlans(plans: readonly Plan[], view: PlanView, pins: ReadonlySet<Plan['id']>): PlanGroup[] {
  const { kind, today, selected } = view
  const groups = new Map<string, PlanGroup>()
  for (const plan of plans) {
    const period = periodOf(kind, plan.startDate || today, selected)
    const { group: title, range } = periodNames(kind, period, selected)
    const group = groups.get(period.cycle) ?? { key: period.cycle, title, range, start: period.start, plans: [] }
    group.plans.push(plan)
    groups.set(period.cycle, group)
  }
  const order = (a: Plan, b: Plan) =>
    Number(pins.has(b.id)) - Number(pins.has(a.id)) ||
    Number(a.completed) - Number(b.completed) ||
    compareTexts(String(a.id), String(b.id))
  for (const group of groups.values()) group.plans.sort(order)

  const now = periodOf(kind, today, selected).start
  const later = (start: Day) => start >= now
  return [...groups.values()].sort(
    (a, b) =>
      Number(later(b.start)) - Number(later(a.start)) || compareTexts(a.start, b.start) * (later(a.start) ? 1 : -1),
  )
}
