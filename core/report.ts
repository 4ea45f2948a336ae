// Reports: what a week or a month came to, in counts and sums. They stay as they were made.
import { type DateTime, type Day, toDateString } from './date'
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
import { datedTitle, longDayTitle, type Month, monthOf, monthTitle } from './month'
import { fieldsOf, type Id, idOf, textOf, toNumber } from './value'

export interface Report {
  id: Id
  /** 'weekly', 'monthly'; a newer server may know more. */
  type: string
  title: string
  startDate: Day
  endDate: Day
  generatedAt: DateTime
}
export function normalizeReport(value: unknown): Report {
  const { id, type, title, startDate, endDate, generatedAt } = fieldsOf(value)
  return {
    id: idOf(id),
    type: textOf(type),
    title: textOf(title),
    startDate: toDateString(startDate),
    endDate: toDateString(endDate),
    generatedAt: textOf(generatedAt),
  }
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

/** With its days in the user's language. */
export function reportTitle({ type, title, startDate, endDate }: Report) {
  if (!startDate || !endDate) return title
  if (type === 'monthly') return monthlyTitle(monthOf(startDate))
  return type === 'weekly' ? weeklyTitle(startDate, endDate) : title
}
/** "2027-01-31 19:00:05": by that two reports of the same days are told apart. */
export const madeAt = ({ generatedAt }: Report) => generatedAt.slice(0, 19).replace('T', ' ')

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

/** How many were made on this day or later. */
export const countSince = (reports: readonly Report[], day: Day) =>
  reports.filter(({ generatedAt }) => generatedAt >= day).length
