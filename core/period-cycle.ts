// What follows from the recorded periods: the next one, the days around ovulation, the averages. Server and device
// reckon by the same rules, so that all screens agree.
import { addDays, type Day, daysBetween } from './date'
import { type Month, monthGrid } from './month'
import type { PeriodRecord } from './period'
import { compareTexts } from './value'

const usualCycle = 28
/** A longer gap is rather a period that wasn't recorded. */
const longestCycle = 50

export interface PeriodPrediction {
  /** Of the latest period. */
  startDate: Day
  avgCycleLength: number
  cycleLength: number
  avgPeriodLength: number
  periodLength: number
  nextPredictedDate: Day
  nextPeriodDate: Day
  predictedPeriodStart: Day
  predictedPeriodEnd: Day
  ovulationDate: Day
  fertileWindow: { start: Day; end: Day }
}

/** What a period is reckoned by. */
type Recorded = Pick<PeriodRecord, 'startDate' | 'endDate' | 'cycle' | 'duration'>

/** An open period lasts as long as its record expects. */
export const lastDayOf = ({ startDate, endDate, duration }: Omit<Recorded, 'cycle'>): Day =>
  endDate ? (endDate < startDate ? startDate : endDate) : addDays(startDate, Math.max(1, duration) - 1)

export const periodLength = (record: Recorded) => daysBetween(record.startDate, lastDayOf(record)) + 1

export const oldestFirst = <T extends Recorded>(records: readonly T[]) =>
  records.filter(record => record.startDate).sort((a, b) => compareTexts(a.startDate, b.startDate))

/** The periods as they were, oldest first: records that overlap or follow one another tell of one. */
export function periodsOf<T extends Recorded>(records: readonly T[]) {
  const periods: T[] = []
  for (const record of oldestFirst(records)) {
    const last = periods.at(-1)
    const endDate = lastDayOf(record)
    if (!last || record.startDate > addDays(last.endDate, 1)) periods.push({ ...record, endDate })
    else if (endDate > last.endDate) last.endDate = endDate
  }
  return periods
}

/**
 * The records as all that follows from them has to see them: a period without an end lasts as long as the ended ones do on
 * average. As long as there is none, it lasts as its record says.
 */
export function asExpected<T extends Recorded>(records: readonly T[]): readonly T[] {
  const ended = periodsOf(records.filter(({ endDate }) => endDate))
  if (!ended.length) return records
  const duration = mean(ended.map(periodLength))
  return records.map(record => (record.endDate ? record : { ...record, duration }))
}

/** No real period lasts longer. */
export const longestPeriod = 14

/** What a day can be recorded as: the last day of a period that has begun, or the first one, of the next day's if it has one. */
export function recordable<T extends Recorded>(day: Day, records: readonly T[]): { last?: T; first?: T | true } {
  const all = oldestFirst(records)
  const begun = all.filter(({ startDate }) => startDate <= day).at(-1)
  if (begun && daysBetween(begun.startDate, day) < longestPeriod) {
    const { startDate, endDate } = begun
    if (!endDate || (day > startDate && day <= addDays(endDate, 1))) return day === endDate ? {} : { last: begun }
    if (day === startDate) return {}
  }
  return { first: all.find(({ startDate }) => startDate === addDays(day, 1)) ?? true }
}

/** The days from each start to the next. Long gaps count only when there are no others. */
export function cycleLengthsOf(periods: readonly Recorded[]) {
  const gaps = periods.slice(1).map(({ startDate }, i) => daysBetween(periods[i]!.startDate, startDate))
  const usual = gaps.filter(gap => gap < longestCycle)
  return usual.length ? usual : gaps
}

const mean = (numbers: readonly number[]) => Math.round(numbers.reduce((sum, each) => sum + each, 0) / numbers.length)

/** Nothing as long as no cycle is complete. */
export const averageCycle = (records: readonly Recorded[]): number | undefined =>
  mean(cycleLengthsOf(periodsOf(records))) || undefined

export function predictPeriod(records: readonly Recorded[]): PeriodPrediction | null {
  const periods = periodsOf(records)
  const latest = periods.at(-1)
  if (!latest) return null
  const cycleLength = mean(cycleLengthsOf(periods)) || latest.cycle || usualCycle
  const periodLengths = mean(periods.map(periodLength))
  const next = addDays(latest.startDate, cycleLength)
  const ovulationDate = addDays(next, -14)
  return {
    startDate: latest.startDate,
    avgCycleLength: cycleLength,
    cycleLength,
    avgPeriodLength: periodLengths,
    periodLength: periodLengths,
    nextPredictedDate: next,
    nextPeriodDate: next,
    predictedPeriodStart: next,
    predictedPeriodEnd: addDays(next, periodLengths - 1),
    ovulationDate,
    fertileWindow: { start: addDays(ovulationDate, -5), end: addDays(ovulationDate, 1) },
  }
}

export const periodPhases = {
  menstrual: {
    name: '月经期',
    hint: '卵子发育的准备阶段',
    description: '身体处于修整阶段，适合放缓节奏，补充睡眠与热量。',
    advice: '饮食尽量温热，避免过度运动；如果有痛经，可在记录页补充经量和心情。',
  },
  follicular: {
    name: '卵泡期',
    hint: '卵泡逐渐成熟',
    description: '精力通常会逐渐回升，适合安排推进型事务和训练。',
    advice: '如果精神状态不错，可以把重要安排放在这段时间推进。',
  },
  ovulation: {
    name: '排卵期',
    hint: '受孕几率最高',
    description: '接近排卵窗口，注意身体状态变化，也适合观察情绪波动。',
    advice: '留意排卵疼痛、分泌物变化或体温变化，便于后续判断周期稳定性。',
  },
  luteal: {
    name: '黄体期',
    hint: '准备迎接下次经期',
    description: '更容易疲劳或敏感，适合降低强度、减少额外消耗。',
    advice: '减少熬夜和高糖摄入，提前安排缓冲时间，降低经前不适。',
  },
  unknown: {
    name: '待预测',
    hint: '记录经期开始后显示',
    description: '记录下一次经期的开始日期后，会显示阶段判断。',
    advice: '先从开始和结束日期记录起，后面再慢慢补充情绪、症状和经量。',
  },
} as const
type PeriodPhase = keyof typeof periodPhases

/** The phase of a cycle's nth day; its first is the period's. */
export function phaseOf(day: number, cycleLength: number): PeriodPhase {
  if (!(day >= 1)) return 'unknown'
  if (day <= 5) return 'menstrual'
  if (day <= 13) return 'follicular'
  if (day <= 16) return 'ovulation'
  return day <= cycleLength ? 'luteal' : 'unknown'
}

/** In the order in which they count where a day can show only one. */
export type PeriodMark = 'period' | 'ovulation' | 'fertile' | 'predicted'

const isWithin = (day: Day, start: Day, end: Day) => start !== '' && day >= start && day <= end

export interface Cycle {
  records: readonly PeriodRecord[]
  prediction: PeriodPrediction | null
  today: Day
}

/** What a day is. The rest of an open period is still to come, and so only predicted. */
export function periodMarks(day: Day, { records, prediction, today }: Cycle): PeriodMark[] {
  const covering = records.filter(record => isWithin(day, record.startDate, lastDayOf(record)))
  const isPeriod = covering.some(({ endDate }) => endDate || day <= today)
  const marks: [PeriodMark, boolean][] = [['period', isPeriod]]
  if (prediction) {
    const { ovulationDate, fertileWindow, predictedPeriodStart, predictedPeriodEnd } = prediction
    marks.push(
      ['ovulation', day === ovulationDate],
      ['fertile', isWithin(day, fertileWindow.start, fertileWindow.end)],
      ['predicted', !isPeriod && (covering.length > 0 || isWithin(day, predictedPeriodStart, predictedPeriodEnd))],
    )
  }
  return marks.filter(([, isSo]) => isSo).map(([mark]) => mark)
}

/** Where someone stands in her cycle today. */
export function cycleToday(cycle: Cycle) {
  const { prediction, today } = cycle
  const marks = periodMarks(today, cycle)
  const day = prediction ? daysBetween(prediction.startDate, today) + 1 : 0
  return {
    marks,
    isInPeriod: marks.includes('period'),
    /** The first is the latest period's; 0 before there is one. */
    day,
    phase: phaseOf(day, prediction?.cycleLength ?? 0),
    /** Until the next period; negative when it is late. */
    daysToNext: prediction ? daysBetween(today, prediction.nextPredictedDate) : undefined,
    daysToOvulation: prediction?.ovulationDate ? daysBetween(today, prediction.ovulationDate) : undefined,
  }
}

/** How far the next period is. Nobody knows that it has begun, until it is recorded. */
export function nextPeriodText(daysToNext: number) {
  if (daysToNext < 0) return `已推迟 ${-daysToNext} 天`
  return daysToNext ? `还有 ${daysToNext} 天` : '预计今天开始'
}

/** The marked days of a month. */
export function periodDays(month: Month, cycle: Cycle): Record<PeriodMark, Day[]> {
  const days: Record<PeriodMark, Day[]> = { period: [], ovulation: [], fertile: [], predicted: [] }
  for (const cell of monthGrid(month, 0))
    if (cell) for (const mark of periodMarks(cell.day, cycle)) days[mark].push(cell.day)
  return days
}
