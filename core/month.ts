// The days of a month as a calendar shows them.
import { addDays, type Day } from './date'

/** '2026-01' */
export type Month = string
/** 0 Sunday, 1 Monday */
export type WeekStart = 0 | 1

export const monthOf = (day: Day): Month => day.slice(0, 7)

/** Another month; a day stays the same day of its month, or becomes the last one where the other month is shorter. */
export function addMonths(date: Month | Day, count: number): Month | Day {
  const [year = NaN, month = NaN, day] = date.split('-').map(Number)
  const last = new Date(Date.UTC(year, month + count, 0))
  if (Number.isNaN(last.getTime())) return ''
  if (day) last.setUTCDate(Math.min(day, last.getUTCDate()))
  return last.toISOString().slice(0, date.length)
}

/** "2026年1月" */
export function monthTitle(month: Month) {
  const [year, number] = month.split('-').map(Number)
  return `${year}年${number}月`
}

/** "1月31日" */
export function dayTitle(day: Day) {
  const [, month, date] = day.split('-').map(Number)
  return `${month}月${date}日`
}

/** "1月31日"; a day of another year than the present one says its year. */
export const datedTitle = (day: Day, today: Day) =>
  (day.slice(0, 4) === today.slice(0, 4) ? '' : `${day.slice(0, 4)}年`) + dayTitle(day)

/** "1/31" */
export const shortDate = (day: Day) => day.slice(5).split('-').map(Number).join('/')

export const weekdaysFrom = (start: WeekStart) => [...'日一二三四五六日'].slice(start, start + 7)

export interface MonthDay {
  day: Day
  /** of the month */
  number: number
  isOutside: boolean
}

/**
 * Whole weeks from `weekStart` on. The cells around the month are blank, or hold the neighbours' days: then always six
 * weeks, so that the calendar keeps its height.
 */
export function monthGrid(month: Month, weekStart: WeekStart, withNeighbours = false): (MonthDay | undefined)[] {
  const first = `${month}-01`
  const before = (new Date(first).getUTCDay() - weekStart + 7) % 7
  const length = Number(addMonths(`${month}-31`, 0).slice(8))
  const cells = withNeighbours ? 42 : Math.ceil((before + length) / 7) * 7
  return Array.from({ length: cells }, (_, i) => {
    const day = addDays(first, i - before)
    const isOutside = monthOf(day) !== month
    return isOutside && !withNeighbours ? undefined : { day, number: Number(day.slice(8)), isOutside }
  })
}
