// What exams and assignments say of their day.
import { type Day, dayInWords, daysBetween, type Time } from './date'
import { dayTitle } from './month'

interface Words {
  /** What happens on the day: "截止", "考试". */
  event: string
  /** What stands before the days that are left: "还剩", "还有". */
  left: string
  /** Nothing is late any more. */
  isDone: boolean
}

/** "明天考试", "还有 5 天", "逾期 3 天" */
export function deadlineInWords(day: Day, today: Day, { event, left, isDone }: Words) {
  const days = daysBetween(today, day)
  if (isDone || Math.abs(days) <= 1) return `${dayInWords(day, today)}${event}`
  return days < 0 ? `逾期 ${-days} 天` : `${left} ${days} 天`
}

/** "1月31日 14:00" */
export const momentTitle = (day: Day, time: Time = '') => (day ? `${dayTitle(day)} ${time}`.trim() : '未设置时间')
