// The periods that plans are made for. Weeks begin on Monday and are called by it: 1 January 2026 is in 2025-W53.
import { addDays, type Day, daysBetween, mondayOf } from './date'
import { endOfMonth, monthOf } from './month'

export type PlanKind = 'week' | 'month' | 'year' | 'fiveyear'

/** Both years are part of it. */
export interface YearSpan {
  startYear: number
  endYear: number
}

export interface PlanPeriod {
  start: Day
  end: Day
  /** '2026-W11', '2026-03', '2026' or '2026-2031' */
  cycle: string
}

export const yearOf = (day: Day) => Number(day.slice(0, 4))
const firstOfYear = (day: Day) => `${day.slice(0, 4)}-01-01`

/** Counted from the week that holds 1 January of the day's own year; most years have no Monday in week 1. */
export const weekNumberOf = (day: Day) => daysBetween(mondayOf(firstOfYear(day)), mondayOf(day)) / 7 + 1

export function weekCycleOf(day: Day) {
  const monday = mondayOf(day)
  return `${yearOf(monday)}-W${String(weekNumberOf(monday)).padStart(2, '0')}`
}

export const spanPeriod = ({ startYear, endYear }: YearSpan): PlanPeriod => ({
  start: `${startYear}-01-01`,
  end: `${endYear}-12-31`,
  cycle: `${startYear}-${endYear}`,
})

/** The period of this kind that holds the day; of a five-year plan the span says it all. */
export function periodOf(kind: PlanKind, day: Day, span: YearSpan): PlanPeriod {
  if (kind === 'fiveyear') return spanPeriod(span)
  if (kind === 'year') return { start: firstOfYear(day), end: `${yearOf(day)}-12-31`, cycle: day.slice(0, 4) }
  const month = monthOf(day)
  if (kind === 'month') return { start: `${month}-01`, end: endOfMonth(month), cycle: month }
  const monday = mondayOf(day)
  return { start: monday, end: addDays(monday, 6), cycle: weekCycleOf(day) }
}

/** The period that a cycle names; nothing for a text that names none, such as a week that its year doesn't have. */
export function periodOfCycle(cycle: string): PlanPeriod | undefined {
  const [, year = '', week, month, endYear] = cycle.match(/^(\d{4})(?:-W(\d\d)|-(0[1-9]|1[0-2])|-(\d{4}))?$/) ?? []
  if (!year) return undefined
  const span = { startYear: Number(year), endYear: Number(endYear) }
  const first = `${year}-${month ?? '01'}-01`
  const day = week ? addDays(first, (Number(week) - 1) * 7) : first
  const period = periodOf(week ? 'week' : month ? 'month' : endYear ? 'fiveyear' : 'year', day, span)
  return period.cycle === cycle && period.start < period.end ? period : undefined
}
