// A task's due time: how it is told, and what moves along with it.
import {
  addDays,
  addMinutes,
  type DateTime,
  type Day,
  dayInWords,
  daysBetween,
  minutesBetween,
  type Time,
  toDateTimeString,
} from './date'
import { remindedFrom } from './lead'
import { movedTo } from './repeat'
import { lastDayOf, type Subtask, type Task, taskStatus } from './task'
import { type Draft, type Fields, textOf } from './value'

type Due = Pick<Task, 'dueDate' | 'timeMode'>

/** '' for a task that lasts all day: midnight is a time only where one was entered. */
export const dueTimeOf = ({ dueDate, timeMode }: Due): Time => {
  const time = dueDate.slice(11, 16)
  return time === '00:00' && !timeMode ? '' : time
}

/** '2027-01-31 09:30'; '2027-01-31' for the whole day. */
const dueTextOf = (task: Due) => `${task.dueDate.slice(0, 10)} ${dueTimeOf(task)}`.trim()

/** The same with its end: '2027-01-30 09:30-10:30', '2027-01-30 至 2027-02-01'. */
export function spanTextOf(task: Due & Pick<Task, 'endDate' | 'endTime'>) {
  const end = dueTimeOf(task) && task.endTime && `-${task.endTime}`
  return dueTextOf(task) + end + (lastDayOf(task) > task.dueDate.slice(0, 10) ? ` 至 ${task.endDate}` : '')
}

export const isDueOn = (task: Pick<Task, 'dueDate' | 'endDate'>, day: Day) =>
  task.dueDate !== '' && task.dueDate.slice(0, 10) <= day && day <= lastDayOf(task)

/** How many open tasks are due on each of the next two weeks' days, of records as the server sends them. */
export function openOnDays(records: readonly Fields[], today: Day) {
  const counts = Object.fromEntries(Array.from({ length: 14 }, (_, i) => [addDays(today, i), 0]))
  const days = Object.keys(counts)
  const last = days.at(-1)!
  for (const record of records) {
    const task = { dueDate: textOf(record.dueDate), endDate: textOf(record.endDate) }
    const isSoon = task.dueDate && task.dueDate.slice(0, 10) <= last && lastDayOf(task) >= today
    if (isSoon && record.status !== taskStatus.done) for (const day of days) if (isDueOn(task, day)) counts[day]!++
  }
  return counts
}

/** What stands in a list of today: what is due then, and whatever is late. */
export const isForToday = (task: Pick<Task, 'dueDate' | 'endDate' | 'completed'>, today: Day) =>
  isDueOn(task, today) || (!task.completed && task.dueDate !== '' && lastDayOf(task) < today)
/** There it has its time or, when it is late, "3天前". */
export const timeOrDayOf = (task: Due & Pick<Task, 'endDate'>, today: Day) =>
  isDueOn(task, today) ? dueTimeOf(task) : dayInWords(lastDayOf(task), today)

/** By which a list says when it is due: one that lasts several days is due today on each of them. */
export function dueDayOf(task: Pick<Task, 'dueDate' | 'endDate'>, today: Day): Day {
  if (isDueOn(task, today)) return today
  return task.dueDate.slice(0, 10) > today ? task.dueDate.slice(0, 10) : lastDayOf(task)
}

/** The fields that change with a new due time: the reminder and the end keep their distance to it. */
export function dueAt(
  task: Pick<Task, 'dueDate' | 'endDate' | 'timeMode' | 'endTime' | 'reminderTime'>,
  dueDate: DateTime,
) {
  if (!dueDate) return { dueDate, endDate: '', timeMode: '', endTime: '', reminderTime: '' }
  if (!task.dueDate) return { dueDate }
  const days = daysBetween(task.dueDate.slice(0, 10), dueDate.slice(0, 10))
  const later = minutesBetween(task.dueDate, dueDate)
  const anchor = (due: DateTime) => remindedFrom(due, !dueTimeOf({ ...task, dueDate: due }))
  const end = task.endTime && addMinutes(`${task.dueDate.slice(0, 11)}${task.endTime}`, later)
  return {
    dueDate,
    ...(task.endDate && { endDate: addDays(task.endDate, days) }),
    ...(end && { endTime: end.slice(0, 10) > dueDate.slice(0, 10) ? '23:59' : end.slice(11, 16) }),
    ...(task.reminderTime && {
      reminderTime: addMinutes(task.reminderTime, minutesBetween(anchor(task.dueDate), anchor(dueDate))),
    }),
  }
}

/** A change of a task that moves it: the reminders of its steps keep their distance, but for those that were set anew. */
export function withSteps<Change extends Draft<Task>>(before: Task | undefined, change: Change): Change {
  if (!before?.dueDate || !change.dueDate) return change
  const later = minutesBetween(before.dueDate, toDateTimeString(change.dueDate))
  if (!later || !before.subtasks.some(({ reminderTime }) => reminderTime)) return change
  const isOld = (step: Subtask) =>
    before.subtasks.some(({ id, reminderTime }) => id === step.id && reminderTime === step.reminderTime)
  const subtasks = ((change.subtasks as Subtask[]) ?? before.subtasks).map(step =>
    step.reminderTime && isOld(step) ? { ...step, reminderTime: addMinutes(step.reminderTime, later) } : step,
  )
  return { ...change, subtasks }
}

/** An appointment at 15:00 is at 15:00 on any day; of a series only this date moves. */
export const dueOn = (task: Task, day: Day) =>
  day && task.dueDate ? movedTo({ ...task }, day) : dueAt(task, day && `${day}T00:00:00`)

/** Where a selection can be moved to. */
export const moveTargets: readonly { text: string; day(today: Day): Day }[] = [
  { text: '移到今天', day: today => today },
  { text: '移到明天', day: today => addDays(today, 1) },
  { text: '移到下周', day: today => addDays(today, 7) },
  { text: '移到未安排', day: () => '' },
]
