// What becomes of a repeating task when it is done: one task carries the rule, and hands it to the next.
import { addDays, type DateTime, type Day, daysBetween, toDateString, toDateTimeString, weekdayOf } from './date'
import { addMonths } from './month'
import { taskRepeat, taskStatus } from './task'
import { digestOf, type Fields, fieldsOf, joinList, listOf, parseList, textOf, toInteger, toNumber } from './value'

export const workdays = '1,2,3,4,5'

/** As rules count them: 0 Sunday to 6 Saturday. */
const ruleDayOf = (day: Day) => weekdayOf(day) % 7

/** The rule of a task; where none of its days was written down, they are those of its due date. */
export function ruleOf(task: Fields, day: Day = toDateString(task.dueDate)) {
  const repeatType = toNumber(task.repeatType)
  const weekdays = parseList(task.repeatDays).filter(each => /^[0-6]$/.test(each))
  const own = day ? String(ruleDayOf(day)) : ''
  const nthDay = toInteger(task.repeatNthDay)
  return {
    repeatType,
    repeatInterval: Math.max(1, toInteger(task.repeatInterval)),
    repeatDays: repeatType === taskRepeat.weekly ? joinList(weekdays) || own : '',
    repeatNthDay:
      repeatType === taskRepeat.monthly ? (nthDay > 0 && nthDay <= 31 && nthDay) || Number(day.slice(8)) || null : null,
    repeatEndDate: toDateTimeString(task.repeatEndDate) || null,
  }
}
const noRule = ruleOf({})

/** "每天", "每周一、三", "每2个月的15日"; '' for a task that doesn't repeat. */
export function repeatText(task: Fields) {
  const { repeatType, repeatInterval: count, repeatDays, repeatNthDay } = ruleOf(task)
  const weekdays = parseList(repeatDays).sort((a, b) => (Number(a) || 7) - (Number(b) || 7))
  const inWeek = weekdays.map(day => '日一二三四五六'[Number(day)]).join('、')
  const isMany = count > 1
  if (repeatType === taskRepeat.weekly && !isMany && repeatDays === workdays) return '工作日'
  if (repeatType === taskRepeat.daily) return isMany ? `每${count}天` : '每天'
  if (repeatType === taskRepeat.weekly) return isMany ? `每${count}周的周${inWeek}` : `每周${inWeek}`
  if (repeatType === taskRepeat.monthly) return `每${isMany ? `${count}个月的` : '月'}${repeatNthDay ?? 1}日`
  return ''
}

/** The rule's first day after `from` that isn't over yet; none once the rule has ended. */
export function nextDay(task: Fields, from: Day, today: Day): Day | undefined {
  const { repeatType, repeatInterval, repeatDays, repeatNthDay, repeatEndDate } = ruleOf(task, from)
  const sunday = addDays(from, -ruleDayOf(from))
  /** The days of the period that begins so many intervals after the one of `from`. */
  const periods: Record<number, { length: number; days: (count: number) => Day[] }> = {
    [taskRepeat.daily]: { length: 1, days: count => [addDays(from, count)] },
    [taskRepeat.weekly]: {
      length: 7,
      days: count => parseList(repeatDays).map(weekday => addDays(sunday, 7 * count + Number(weekday))),
    },
    [taskRepeat.monthly]: {
      length: 31,
      days(count) {
        const month = addMonths(from.slice(0, 7), count)
        return [month && addMonths(`${month}-${String(repeatNthDay).padStart(2, '0')}`, 0)] // the calendar has an end
      },
    },
  }
  const period = periods[repeatType]
  if (!period) return undefined
  const missed = Math.floor(daysBetween(from, today) / period.length / repeatInterval)
  const last = repeatEndDate?.slice(0, 10) ?? '9999-12-31'
  for (let i = Math.max(0, missed); ; i++) {
    const days = period.days(i * repeatInterval).sort()
    const next = days.find(day => day > from && day >= today)
    if (next && next <= last) return next
    if (next || !days.every(day => /^\d{4}-/.test(day) && day <= last)) return undefined
  }
}

/** The rule's last day from `first` to `end`, if any lies there after `from`. */
export function lastDay(task: Fields, from: Day, first: Day, end: Day): Day | undefined {
  const { repeatType, repeatInterval, repeatEndDate } = ruleOf(task, from)
  const last = repeatEndDate && repeatEndDate < end ? repeatEndDate.slice(0, 10) : end
  // in so many days there is always one
  const length = (repeatType === taskRepeat.monthly ? 31 : 7) * repeatInterval
  const days = daysBetween(first, last)
  let found: Day | undefined
  let next = days < 0 ? undefined : nextDay(task, from, days < length ? first : addDays(last, 1 - length))
  while (next && next <= last) {
    found = next
    next = nextDay(task, next, next)
  }
  return found
}

const shifted = (time: unknown, days: number): DateTime | null => {
  const text = toDateTimeString(time)
  return text ? addDays(text.slice(0, 10), days) + text.slice(10) : null
}

/** A task on another day: its end and its reminder keep their distance, and its rule stays as it was. */
export function movedTo(task: Fields, day: Day, time = toDateTimeString(task.dueDate).slice(11) || '00:00:00') {
  const from = toDateString(task.dueDate || task.reminderTime)
  const days = from ? daysBetween(from, day) : 0
  return {
    dueDate: `${day}T${time}`,
    endDate: shifted(task.endDate, days)?.slice(0, 10) ?? null,
    reminderTime: shifted(task.reminderTime, days),
    subtasks: listOf(task.subtasks).map(each => ({
      ...fieldsOf(each),
      reminderTime: shifted(fieldsOf(each).reminderTime, days),
    })),
    ...ruleOf(task),
  }
}

/** What is said of one task of a series, and holds for those that follow it. */
export const seriesFields = ['title', 'description', 'priority', 'tags', 'subtasks', ...Object.keys(noRule)]

/** What people write in a task. */
const ownFields = [
  'title',
  'description',
  'priority',
  'tags',
  'parentId',
  'sortOrder',
  'dueDate',
  'endDate',
  'reminderTime',
  'subtasks',
  ...Object.keys(noRule),
]
const withoutId = (name: string, value: unknown) => (name === 'id' ? undefined : value)
/** By which a task that somebody has changed since it was made is told from one that nobody touched. */
const markOf = (task: Fields) =>
  digestOf(
    JSON.stringify(
      ownFields.map(name => task[name] || ''),
      withoutId,
    ),
  )
const isUntouched = (task: Fields) => task.madeAs === markOf(task) && toNumber(task.status) === taskStatus.open

/** What a task that is made from another doesn't take from it. */
const notItsOwn = Object.fromEntries(
  ['id', 'tempId', 'version', 'createTime', 'createdAt', 'updateTime', 'completeTime', 'isDoneByOther', 'next'].map(
    name => [name, undefined],
  ),
)

/** The task that follows this one when it is done on that day. */
export function nextTask(task: Fields, today: Day): Fields | undefined {
  const from = toDateString(task.dueDate) || today
  const day = nextDay(task, from, today)
  if (!day) return undefined
  const moved = movedTo({ ...task, ...ruleOf(task, from) }, day)
  const subtasks = moved.subtasks.map(subtask => ({ ...subtask, completed: false }))
  const next = { ...task, ...moved, ...notItsOwn, subtasks, status: taskStatus.open }
  return { ...next, madeAs: markOf(next) }
}

/** The tasks of a server or, as long as that can't be asked, of a device. */
interface Tasks {
  find(id: string): Fields | undefined
  /** Answers the new task's id; nothing where it can't be made here. */
  make(task: Fields): string | undefined
  drop(task: Fields): void
}

/**
 * What a tick brings about, and one that is taken back: answers what else changes in the task itself. `next` in it names
 * the task that carries its rule now.
 */
export function followTick(now: Fields, before: Fields, today: Day, tasks: Tasks): Fields {
  const [isDone, wasDone] = [now, before].map(({ status }) => toNumber(status) === taskStatus.done)
  if (isDone === wasDone) return { next: before.next }
  if (isDone) {
    const task = nextTask(now, today)
    const next = task && tasks.make(task)
    return next ? { ...noRule, next } : { next: before.next }
  }
  const next = before.next ? tasks.find(textOf(before.next)) : undefined
  if (!next || !isUntouched(next)) return { next: before.next }
  tasks.drop(next)
  return { ...ruleOf(next), next: '' }
}
