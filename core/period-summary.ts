// What the recorded periods tell about a month, and about the last months.
import type { Day } from './date'
import { addMonths, endOfMonth, type Month } from './month'
import type { PeriodRecord } from './period'
import { cycleLengthsOf, lastDayOf, periodDays, periodsOf, predictPeriod } from './period-cycle'
import { groupBy, percentOf } from './value'

export interface PeriodSummary {
  periodDays: number
  avgCycleLength: number
  avgDuration: number
  recordCount: number
  healthTips: string[]
}
export interface PeriodTrends {
  cycleLengths: number[]
  maxLength: number
  minLength: number
  avgLength: number
}
export interface SymptomPattern {
  symptom: string
  count: number
}
export interface MoodPattern {
  /** 1 to 6 */
  mood: number
  percentage: number
  count: number
}

type Records = readonly PeriodRecord[]

export function summarizePeriods(records: Records, month: Month, today: Day): PeriodSummary {
  const first = `${month}-01`
  const last = endOfMonth(month)
  // An overlap is enough: a period from 30 January to 2 February counts in both months.
  const inMonth = records.filter(record => record.startDate <= last && lastDayOf(record) >= first)
  // Without a prediction `periodMarks` yields nothing but 'period', and a day that several records
  // cover counts once.
  const { period } = periodDays(month, { records: inMonth, prediction: null, today })
  // The averages rest on all records, not just this month's; both are 0 when no record has a
  // start.
  const { avgCycleLength = 0, avgPeriodLength = 0 } = predictPeriod(records) ?? {}
  const summary = {
    periodDays: period.filter(day => day <= today).length,
    avgCycleLength,
    avgDuration: avgPeriodLength,
    recordCount: inMonth.length,
  }
  return { ...summary, healthTips: records.length ? tipsFor(summary, inMonth) : [] }
}

function tipsFor({ avgCycleLength: cycle, avgDuration }: Omit<PeriodSummary, 'healthTips'>, inMonth: Records) {
  const had = (symptom: string) => inMonth.some(({ symptoms }) => symptoms.includes(symptom))
  // The bounds themselves bring no tip: a cycle of 21 or 35 days and a duration of 7 still count
  // as usual.
  const tips: [boolean, string][] = [
    [cycle < 21 || cycle > 35, `平均周期为 ${cycle} 天，不在常见的 21-35 天内；若持续如此，建议咨询医生`],
    [avgDuration > 7, `经期平均持续 ${avgDuration} 天，比常见的 3-7 天长；若持续如此，建议咨询医生`],
    [had('痛经') || had('腰酸'), '经期注意腹部和腰部保暖；疼痛影响生活时请就医'],
    [had('疲劳') || had('失眠'), '经期前后早些休息，给自己多留一点缓冲时间'],
    [inMonth.some(({ flow }) => flow === '量多'), '经量较多时注意补充含铁的食物，如瘦肉和深色蔬菜'],
  ]
  const fitting = tips.filter(([isFitting]) => isFitting).map(([, tip]) => tip)
  return fitting.length ? fitting : ['周期和经期长度都在常见范围内，继续保持规律作息']
}

/** The cycles that ended in the last months. */
export function periodTrends(records: Records, months: number, today: Day): PeriodTrends {
  const since = addMonths(today, -months)
  const periods = periodsOf(records)
  const before = periods.filter(({ startDate }) => startDate < since).length
  // The last period before the limit stays in, because the cycle that it began ended after it.
  // With starts on 5 January and 2 February and a limit of 1 February, `before` is 1, the slice
  // begins at 0, and the cycle of 28 days counts.
  const cycleLengths = cycleLengthsOf(periods.slice(Math.max(0, before - 1)))
  const sum = cycleLengths.reduce((total, length) => total + length, 0)
  return {
    cycleLengths,
    maxLength: Math.max(0, ...cycleLengths),
    minLength: cycleLengths.length ? Math.min(...cycleLengths) : 0,
    avgLength: Math.round(sum / cycleLengths.length) || 0,
  }
}

/**
 * Goes by the start alone: a period that began before the limit is left out even if it ran past
 * it.
 */
const since = (records: Records, months: number, today: Day) =>
  records.filter(({ startDate }) => startDate >= addMonths(today, -months))

/** The most frequent first. */
export const symptomPatterns = (records: Records, months: number, today: Day): SymptomPattern[] =>
  groupBy(
    since(records, months, today).flatMap(({ symptoms }) => symptoms),
    symptom => symptom,
  )
    .map(([symptom, { length: count }]) => ({ symptom, count }))
    .sort((a, b) => b.count - a.count)

export function moodPatterns(records: Records, months: number, today: Day): MoodPattern[] {
  // Percentages are shares of these records, not of all. With none there are no groups either, so
  // `percentOf` isn't called with a total of 0.
  const recorded = since(records, months, today)
  return groupBy(recorded, ({ mood }) => mood)
    .map(([mood, { length: count }]) => ({ mood, percentage: percentOf(count, recorded.length), count }))
    .sort((a, b) => a.mood - b.mood)
}
