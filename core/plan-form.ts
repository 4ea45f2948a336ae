// What the planning tab's sheet holds while a plan is written, and the plan that it becomes.
import type { Day } from './date'
import { fiveYearsOf, selectedOf } from './five-year'
import { dayTitle } from './month'
import type { Plan } from './plan'
import { type PlanKind, periodOf, yearOf } from './plan-period'
import type { PlanView } from './plan-view'
import { changedFields, type Id } from './value'

export interface PlanForm {
  title: string
  note: string
  /** Any day of the wanted period. */
  startDate: Day
  quadrant: number
  category: string
  planType: PlanKind
  /** The five-year plan of a plan for five years. */
  fiveYearId: Id
}

export const defaultStart = ({ kind, today, selected }: PlanView) => periodOf(kind, today, selected).start

/** A new plan starts as what the tab in front of the user shows. */
export const newPlanForm = (view: PlanView): PlanForm => ({
  title: '',
  note: '',
  startDate: defaultStart(view),
  quadrant: 4,
  category: '',
  planType: view.kind,
  fiveYearId: view.selected.id,
})

export const planFormOf = (plan: Plan, { today, fiveYearPlans, selected }: PlanView): PlanForm => ({
  title: plan.title,
  note: plan.note,
  startDate: plan.startDate || today,
  quadrant: plan.quadrant,
  category: plan.category,
  planType: plan.type,
  fiveYearId: fiveYearsOf(plan, fiveYearPlans, selected).id,
})

/**
 * The form as one of another kind. A plan for these days stays one: by its first day, one for this month would become
 * one for a week that is over.
 */
export function asKind(form: PlanForm, planType: PlanKind, { today, fiveYearPlans, selected }: PlanView): PlanForm {
  const { start, end } = periodOf(form.planType, form.startDate, selectedOf(fiveYearPlans, form.fiveYearId))
  const startDate = start <= today && today <= end ? periodOf(planType, today, selected).start : form.startDate
  return { ...form, planType, startDate, fiveYearId: selected.id }
}

/** What a form makes of a plan; of one that was there before only what the user changed. */
export function planOf(form: PlanForm, view: PlanView, before?: PlanForm): Partial<Plan> {
  const { title, note, quadrant, category, planType: type, startDate, fiveYearId } = form
  const typed = { title, note, quadrant, category }
  const fields = before ? changedFields(before, typed) : typed
  const isMoved =
    type !== before?.planType ||
    (type === 'fiveyear' ? fiveYearId !== before.fiveYearId : startDate !== before.startDate)
  if (!isMoved) return fields
  const { start, end, cycle } = periodOf(
    type,
    startDate || defaultStart(view),
    selectedOf(view.fiveYearPlans, fiveYearId),
  )
  return { ...fields, type, startDate: start, endDate: end, cycle }
}

/** The period that the plan is saved for: "2026年3月9日 — 2026年3月15日", "2026年 — 2031年". */
export function timeText({ planType, startDate, fiveYearId }: PlanForm, { today, fiveYearPlans }: PlanView) {
  const span = selectedOf(fiveYearPlans, fiveYearId)
  if (planType === 'fiveyear') return `${span.startYear}年 — ${span.endYear}年`
  const { start, end } = periodOf(planType, startDate || today, span)
  return [start, end].map(day => `${yearOf(day)}年${dayTitle(day)}`).join(' — ')
}
