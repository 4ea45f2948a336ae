// Reports: what a week or a month came to, in counts and sums. They stay as they were made.
import { type DateTime, type Day, toDate } from './date'
import {
  type DayFigures,
  type DayRecords,
  dayMoods,
  daySums,
  goalCheckIns,
  habitCheckIns,
  tasksDone,
} from './day-figures'
import { focusFigures } from './focus-figures'
import { decimals, sumYuan } from './money'
import { datedTitle, longDayTitle, type Month, monthTitle } from './month'
import { fieldsOf, type Id, idOf, textOf, toNumber } from './value'

export interface Report {
  id: Id
  /** 'weekly', 'monthly'; a newer server may know more. */
  type: string
  title: string
  generatedAt: DateTime
}
export function normalizeReport(value: unknown): Report {
  const { id, type, title, generatedAt } = fieldsOf(value)
  return { id: idOf(id), type: textOf(type), title: textOf(title), generatedAt: textOf(generatedAt) }
}

/** What was there in the days of a report. */
export interface ReportRecords extends DayRecords {
  sessions: Parameters<typeof focusFigures>[0]
}
const total = (figures: DayFigures) => [...figures.values()].reduce((sum, each) => sum + each, 0)
const money = (figures: DayFigures) => sumYuan([...figures.values()])

export const reportFigures = ({ tasks, habits, goals, diaries, entries, sessions }: ReportRecords, today: Day) => ({
  tasksDone: total(tasksDone(tasks, today)),
  habitCheckIns: total(habitCheckIns(habits)),
  goalCheckIns: total(goalCheckIns(goals)),
  diaryDays: dayMoods(diaries).size,
  focusMinutes: focusFigures(sessions, today).totalFocusTime,
  income: money(daySums(entries, 'income')),
  expense: money(daySums(entries, 'expense')),
})

export const weeklyTitle = (start: Day, end: Day) => `${longDayTitle(start)} - ${datedTitle(end, start)} 周报`
export const monthlyTitle = (month: Month) => `${monthTitle(month)} 月报`

/** The figures in words. */
export function reportLines(figures: unknown) {
  const told = fieldsOf(figures)
  const count = (name: string, unit: string) => `${toNumber(told[name])} ${unit}`
  const yuan = (name: string) => `¥${decimals(toNumber(told[name]))}`
  return [
    { label: '完成任务', value: count('tasksDone', '个') },
    { label: '习惯打卡', value: count('habitCheckIns', '次') },
    { label: '目标打卡', value: count('goalCheckIns', '次') },
    { label: '写日记', value: count('diaryDays', '天') },
    { label: '专注', value: count('focusMinutes', '分钟') },
    { label: '收入', value: yuan('income') },
    { label: '支出', value: yuan('expense') },
  ]
}

/** How many were made in so many days before this moment. */
export const countSince = (reports: readonly Report[], days: number, now: number) =>
  reports.filter(({ generatedAt }) => now - toDate(generatedAt).getTime() <= days * 86_400_000).length
