// A heat map: how much there was on each day.
import { addDays, type Day, daysBetween } from './date'
import { checkInStreak } from './goal'
import { longestStreak } from './habit'
import { addMonths, monthOf, paddedMonth, type WeekStart, weekdaysFrom } from './month'
import { groupBy } from './value'

type Counts = Readonly<Record<Day, number>>
export interface HeatMapData {
  activities?: Counts
  dailyData?: Counts
  startDate?: Day
  endDate?: Day
}

/** From no activity to the most. */
export const heatColors = {
  green: ['#ebedf0', '#c6e48b', '#7bc96f', '#239a3b', '#196127'],
  blue: ['#ebedf0', '#bae6fd', '#38bdf8', '#0284c7', '#0c4a6e'],
  purple: ['#ebedf0', '#e9d5ff', '#c084fc', '#9333ea', '#581c87'],
} as const

export const countsOf = ({ activities, dailyData }: HeatMapData): Counts => activities ?? dailyData ?? {}

export const heatSpan = ({ startDate, endDate }: HeatMapData, months: number, today: Day) => ({
  start: startDate || addMonths(today, -months),
  end: endDate || today,
})

/** Whole weeks, one after the other, that hold all days from `start` to `end`. */
export function weeksOf(start: Day, end: Day, weekStart: WeekStart) {
  const first = addDays(start, -((new Date(start).getUTCDay() - weekStart + 7) % 7))
  const count = Math.max(0, Math.floor(daysBetween(first, end) / 7) + 1) || 0
  return Array.from({ length: count }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => addDays(first, 7 * week + day)),
  )
}

/** The week in which each month begins. One that has only a few weeks here, at an end, has no room for its name. */
export function monthStarts(weeks: readonly (readonly Day[])[]) {
  const months = groupBy([...weeks.keys()], week => monthOf(weeks[week]!.at(-1)!))
  return months.flatMap(([month, [week = 0, ...rest]]) => (rest.length < 3 ? [] : [{ month, week }]))
}

/** 0 to 4 */
export function heatLevel(count: number, most: number) {
  if (count <= 0 || most <= 0) return 0
  return Math.min(4, Math.floor((count / most) * 4) + 1)
}

export function heatFigures(counts: Counts, today: Day) {
  const active = Object.entries(counts).filter(([, count]) => count > 0)
  const days = active.map(([day]) => day).sort()
  const [best] = [...active].sort(([, one], [, other]) => other - one)
  return {
    activeDays: days.length,
    currentStreak: checkInStreak({ checkinRecords: days }, today),
    longestStreak: longestStreak(days),
    best: best && { day: best[0], count: best[1] },
  }
}

export interface HeatSum {
  name: string
  sum: number
  /** Percent of the largest: a little for each, so that it can be seen. */
  width: number
}
function withWidths(sums: readonly { name: string; sum: number }[]): HeatSum[] {
  const most = Math.max(...sums.map(({ sum }) => sum))
  return sums.map(each => ({ ...each, width: most > 0 ? Math.max(5, (each.sum / most) * 100) : 0 }))
}
const sumOf = (entries: readonly [Day, number][]) => entries.reduce((sum, [, count]) => sum + count, 0)

/** The newest six months in which there was anything. */
export function monthlySums(counts: Counts) {
  const active = Object.entries(counts).filter(([, count]) => count > 0)
  const months = groupBy(active, ([day]) => monthOf(day)).sort(([one], [other]) => (one < other ? -1 : 1))
  return withWidths(months.slice(-6).map(([month, days]) => ({ name: paddedMonth(month), sum: sumOf(days) })))
}

export const weekdaySums = (counts: Counts) =>
  withWidths(
    weekdaysFrom(0).map((name, weekday) => ({
      name,
      sum: sumOf(Object.entries(counts).filter(([day]) => new Date(day).getUTCDay() === weekday)),
    })),
  )
