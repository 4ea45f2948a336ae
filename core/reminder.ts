// When the app reminds of something, and of what.
import type { Course } from './course'
import {
  addDays,
  addMinutes,
  type DateTime,
  type Day,
  daysBetween,
  daysUntilNext,
  type Time,
  toDate,
  toDateString,
  toTimeString,
  weekdayOf,
} from './date'
import { examReminderAt } from './exam'
import { dayTitle } from './month'
import type { PeriodPrediction } from './period-cycle'
import type { PeriodSettings } from './period-settings'
import { lastDay, movedTo, ruleOf } from './repeat'
import { compareTexts, type Id } from './value'

/** From one look at the clock to the next; both belong to it, and what falls on them is told once all the same. */
export interface Span {
  after: DateTime
  until: DateTime
}
export interface Due {
  /** Of the record that it is about. */
  id?: Id
  at: DateTime
  title: string
  content: string
  /** When somebody last set it: what was past already stays silent. */
  setAt?: DateTime | null
  /** When the server heard of that: what fell due on the way is due then. */
  heardAt?: DateTime | null
}

const momentOn = (day: Day, time: Time): DateTime => `${day}T${toTimeString(time, true)}`
const isWithin = (at: DateTime, { after, until }: Span) => at >= after && at <= until

/** The days of the span on which it is this time. */
export function daysAt(time: Time, span: Span) {
  const days: Day[] = []
  for (let day = span.after.slice(0, 10); day && day <= span.until.slice(0, 10); day = addDays(day, 1))
    if (isWithin(momentOn(day, time), span)) days.push(day)
  return days
}

export const dueWithin = (dues: readonly Due[], span: Span) =>
  dues.filter(({ at, setAt, heardAt }) => isWithin(heardAt && heardAt > at ? heardAt : at, span) && at > (setAt ?? ''))

const words = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ')

const dueText = (dueDate: DateTime | null) => {
  const time = dueDate?.slice(11, 16)
  return dueDate ? `${dayTitle(dueDate.slice(0, 10))}${time === '00:00' ? '' : ` ${time}`} 截止` : ''
}

/** What somebody is told who is given a task. */
export const assignedNotice = ({ title, dueDate }: Pick<RemindingTask, 'title' | 'dueDate'>, from: string) => ({
  title,
  content: words(`${from} 把它交给了你`, dueText(dueDate)),
})

interface Reminding {
  title: string
  reminderTime: DateTime | null
}
interface RemindingTask extends Reminding {
  id: number
  dueDate: DateTime | null
  reminderSetAt: DateTime | null
  reminderHeardAt: DateTime | null
  subtasks: readonly ((Reminding & { completed: boolean }) | null)[]
}
/** Of a task and its subtasks. */
export function taskReminders(task: RemindingTask) {
  const { id, title, reminderTime, reminderSetAt: setAt, reminderHeardAt: heardAt } = task
  const content = dueText(task.dueDate)
  const parts = task.subtasks.flatMap(part => (part && !part.completed ? [{ ...part, content: title }] : []))
  return [{ title, reminderTime, content }, ...parts].flatMap(({ title, reminderTime: at, content }): Due[] =>
    at ? [{ id, at, setAt, heardAt, title, content }] : [],
  )
}

/** Of a task that repeats and is still to be done: on the last of its days since then. */
export function repeatedReminders(task: RemindingTask, span: Span): Due[] {
  const from = toDateString(task.dueDate || task.reminderTime)
  if (!from) return []
  const rule = { ...task, ...ruleOf({ ...task }, from) }
  const { reminderSetAt: setAt } = task
  const first = (setAt && setAt > span.after ? setAt : span.after).slice(0, 10)
  const [end, endTime] = [span.until.slice(0, 10), span.until.slice(10)]
  /** The last day of the task on which something reminds within the span, be it years before or after that day. */
  let last = ''
  for (const due of taskReminders(task).sort((a, b) => compareTexts(a.at, b.at))) {
    const [ahead, time] = [daysBetween(from, due.at.slice(0, 10)), due.at.slice(10)]
    const newest = addDays(end, -ahead - Number(time > endTime))
    const day = newest > last && lastDay(rule, from, addDays(first, -ahead), newest)
    if (day && day > last && dueWithin([{ ...due, at: addDays(day, ahead) + time }], span).length) last = day
  }
  if (!last) return []
  const { dueDate, reminderTime, subtasks: moved } = movedTo(rule, last)
  const subtasks = task.subtasks.map((part, i) => part && { ...part, ...moved[i] })
  return dueWithin(taskReminders({ ...task, dueDate, reminderTime, subtasks }), span)
}

interface Anniversary {
  id: number
  title: string
  targetDate: Day | null
  isRepeat: boolean
  createTime: DateTime
}
export const anniversaryTime = '09:00'
/** On the day before. */
export function anniversaryReminders(countdowns: readonly Anniversary[], day: Day): Due[] {
  const next = addDays(day, 1)
  return countdowns
    .filter(({ targetDate, isRepeat }) => targetDate && daysUntilNext(targetDate, isRepeat, toDate(next)) === 0)
    .map(({ id, title, createTime }) => ({
      id,
      at: momentOn(day, anniversaryTime),
      setAt: createTime,
      title: title || '纪念日',
      content: `就在${dayTitle(next)}`, // it may be read days later
    }))
}

type Lesson = Pick<Course, 'courseName' | 'classroom' | 'weekDay'> & { id: number; startTime: Time | null }
/** Of the lessons on a day, so many minutes before each. */
export const lessonReminders = (courses: readonly Lesson[], day: Day, minutesBefore: number) =>
  courses.flatMap(({ id, courseName: title, classroom, weekDay, startTime }): Due[] => {
    if (!startTime || weekDay !== weekdayOf(day)) return []
    const content = words(`${startTime.slice(0, 5)} 上课`, classroom)
    return [{ id, at: addMinutes(momentOn(day, startTime), -minutesBefore), title, content }]
  })

interface ExamAhead {
  id: number
  title: string
  examDate: Day | null
  examTime: Time | null
  location: string
  seatNumber: string
  reminderMinutes: number
  createTime: DateTime
}
/** By its own lead. */
export const examReminders = (exams: readonly ExamAhead[]) =>
  exams.flatMap(({ id, title, examDate, examTime, reminderMinutes, createTime: setAt, ...place }): Due[] => {
    if (!examDate) return []
    const at = examReminderAt(examDate, { examTime, reminderMinutes })
    const seat = place.seatNumber && `座位 ${place.seatNumber}`
    const content = words(`${dayTitle(examDate)} ${examTime?.slice(0, 5) ?? ''}`.trim(), place.location, seat)
    return [{ id, at, setAt, title, content }]
  })

interface RemindingHabit {
  id: number
  title: string
  reminderTime: Time | null
  startDate: Day | null
  endDate: Day | null
}
export const habitReminders = (habits: readonly RemindingHabit[], day: Day) =>
  habits.flatMap(({ id, title, reminderTime, startDate, endDate }): Due[] => {
    const isOn = (startDate ?? '') <= day && (!endDate || endDate >= day)
    return reminderTime && isOn ? [{ id, at: momentOn(day, reminderTime), title, content: '今天还没有打卡' }] : []
  })

type PeriodSwitches = Pick<
  PeriodSettings,
  'periodStartReminder' | 'ovulationReminder' | 'lateReminder' | 'reminderTime'
>
export function periodReminders(
  {
    nextPredictedDate: next,
    fertileWindow: { start, end },
  }: Pick<PeriodPrediction, 'nextPredictedDate' | 'fertileWindow'>,
  { periodStartReminder, ovulationReminder, lateReminder, reminderTime }: PeriodSwitches,
): Due[] {
  const expected = `预计 ${dayTitle(next)} 开始`
  const all = [
    {
      isOn: periodStartReminder,
      day: addDays(next, -1),
      title: '生理期快到了',
      content: `${expected}，提前做好准备。`,
    },
    { isOn: ovulationReminder, day: start, title: '易孕期到了', content: `${dayTitle(start)} 到 ${dayTitle(end)}` },
    { isOn: lateReminder, day: addDays(next, 1), title: '生理期推迟了', content: `${expected}，还没有记录。` },
  ]
  return all
    .filter(({ isOn }) => isOn)
    .map(({ day, title, content }) => ({ at: momentOn(day, reminderTime), title, content }))
}
