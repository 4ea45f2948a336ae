// When a reminder rings next: forms and details say it, or that it won't.
import { addDays, type DateTime, type Day, daysBetween, mondayOf, type Time, toDateString } from './date'
import { type Habit, isWeekDone } from './habit'
import { datedTitle } from './month'
import { movedTo, nextDay, ruleOf } from './repeat'
import type { Task } from './task'

/** Whoever sets a single one for a moment that is still to come knows when it rings. */
function noteOf(next: DateTime | undefined, now: DateTime, repeats: boolean) {
  if (!next) return '时间已过，不会再提醒'
  return repeats ? `下次提醒：${datedTitle(next.slice(0, 10), now.slice(0, 10))} ${next.slice(11, 16)}` : ''
}
export const onceNote = (at: DateTime, now: DateTime) => (at ? noteOf(at > now ? at : undefined, now, false) : '')

type Reminding = Pick<Task, 'dueDate' | 'reminderTime' | 'repeatType'>
export function taskNote(task: Reminding, now: DateTime) {
  const { dueDate, reminderTime, repeatType } = task
  if (!reminderTime) return ''
  if (!repeatType || reminderTime > now) return noteOf(reminderTime > now ? reminderTime : undefined, now, !!repeatType)
  const from = toDateString(dueDate || reminderTime)
  const rule = { ...task, ...ruleOf({ ...task }, from) }
  /** It may ring days before its task is due, or after. */
  const ahead = daysBetween(toDateString(reminderTime), from)
  let day = nextDay(rule, from, addDays(now.slice(0, 10), ahead))
  const ringsOn = (day: Day) => movedTo(rule, day).reminderTime ?? ''
  if (day && ringsOn(day) <= now) day = nextDay(rule, day, day)
  return noteOf(day && ringsOn(day), now, true)
}

/** At that time of each day, unless it is ticked or the week has enough. */
export function habitNote(time: Time, habit: Habit, now: DateTime) {
  if (!time || habit.status !== 'active') return ''
  const [today, { startDate, endDate, checkedInToday, checkInDates, frequency }] = [now.slice(0, 10), habit]
  const isOver = checkedInToday || `${today}T${time}` <= now.slice(0, 16)
  const soon = isWeekDone(frequency, checkInDates, today) ? addDays(mondayOf(today), 7) : addDays(today, Number(isOver))
  const day = startDate && startDate > soon ? startDate : soon
  return noteOf(endDate && day > endDate ? undefined : `${day}T${time}`, now, true)
}
