// What the schedule tab's sheet holds while a task is written, and the task that it becomes.
import { type AgendaFilter, isScheduleTag, repeatNameOf, type ScheduleItem } from './agenda'
import { addMinutes, type DateTime, type Day, minutesBetween, type Time, toDateTimeString } from './date'
import { remindedFrom } from './lead'
import { longDayTitle } from './month'
import { ruleOf, workdays } from './repeat'
import { type Task, taskRepeat } from './task'

export type TimeMode = 'time' | 'range' | 'allday'

export const repeatOptions = [
  { value: 'daily', text: '每天', code: taskRepeat.daily },
  { value: 'weekly', text: '每周', code: taskRepeat.weekly },
  { value: 'monthly', text: '每月', code: taskRepeat.monthly },
  { value: 'workdays', text: '工作日', code: taskRepeat.weekly },
] as const

/** Minutes before the due time; of a task that lasts all day, before nine o'clock. */
export const reminderOptions = [
  { value: -1, text: '无' },
  { value: 0, text: '准时' },
  { value: 5, text: '提前5分钟' },
  { value: 10, text: '提前10分钟' },
  { value: 30, text: '提前30分钟' },
  { value: 60, text: '提前1小时' },
  { value: 24 * 60, text: '提前1天' },
] as const
const [noReminder, onTime] = reminderOptions
export const reminderAt = (due: DateTime, isAllDay: boolean, lead: number): DateTime =>
  due && lead !== noReminder.value ? addMinutes(remindedFrom(due, isAllDay), -lead) : ''

export interface TaskDraft {
  title: string
  note: string
  date: Day
  time: Time
  /** The last day of a task that lasts several. */
  endDate: Day
  endTime: Time
  timeMode: TimeMode
  category: string
  quadrant: number
  /** '' for a task that doesn't repeat. */
  repeat: string
  /** NaN for a reminder that stands at a time of its own; nothing while nobody has chosen. */
  lead: number | undefined
}

/** Who chose nothing is reminded of what has a time. */
export const leadOf = ({ lead, timeMode }: TaskDraft) =>
  lead ?? (timeMode === 'allday' ? noReminder.value : onTime.value)

/** A new task starts as what the tab in front of the user shows, on the day that he looks at. */
export const newDraft = (filter: AgendaFilter, day: Day): TaskDraft => ({
  title: '',
  note: '',
  date: ['schedule', 'repeat', 'today'].includes(filter) ? day : '',
  time: '',
  endDate: '',
  endTime: '10:00',
  timeMode: 'allday',
  category: '',
  quadrant: 4,
  repeat: filter === 'repeat' ? 'daily' : '',
  lead: undefined,
})

/** One of the options; NaN for a reminder that stands at a time of its own. */
export function chosenLead({ dueDate, reminderTime }: Pick<Task, 'dueDate' | 'reminderTime'>, isAllDay: boolean) {
  // at midnight nobody wishes to be reminded of a day
  if (!reminderTime || (isAllDay && reminderTime === dueDate)) return noReminder.value
  const lead = dueDate ? minutesBetween(reminderTime, remindedFrom(dueDate, isAllDay)) : NaN
  return reminderOptions.some(({ value }) => value === lead) ? lead : NaN
}

/** An entry of the agenda, opened; a course comes without a task. */
export const draftOf = (item: ScheduleItem, task?: Task): TaskDraft => ({
  title: item.title,
  note: item.note,
  date: item.date,
  time: item.time,
  endDate: item.endDate > item.date ? item.endDate : '',
  endTime: item.endTime || '10:00',
  timeMode: item.endTime ? 'range' : item.time ? 'time' : 'allday',
  category: item.category,
  quadrant: item.quadrant,
  repeat: item.repeatType,
  lead: task && chosenLead(task, !item.time && !item.endTime),
})

const hourLater = (time: Time) => addMinutes(time, 60).slice(11, 16)

/** The draft with another way to tell its time, and what that needs. */
export function withTimeMode(draft: TaskDraft, timeMode: TimeMode, day: Day): TaskDraft {
  const date = draft.date || day
  if (timeMode === 'allday') return { ...draft, timeMode, date, time: '', endTime: '10:00' }
  const time = draft.time || '09:00'
  const isLater = draft.endTime > time
  return { ...draft, timeMode, date, time, endTime: timeMode === 'time' || isLater ? draft.endTime : hourLater(time) }
}

export function problemOf({ title, timeMode, time, endTime }: TaskDraft) {
  if (!title.trim()) return '请输入标题'
  if (timeMode !== 'allday' && !time) return '请选择开始时间'
  if (timeMode === 'range' && endTime && time >= endTime) return '结束时间需晚于开始时间'
  return undefined
}

/** The sheet shows one tag; the task's others stay. */
function tagsWith(category: string, tags: readonly string[]) {
  const shown = tags.find(isScheduleTag) ?? ''
  if (category === shown) return [...tags]
  const others = tags.filter(tag => tag !== category)
  if (!shown) return [...others, category]
  return others.flatMap(tag => (tag === shown ? [category].filter(Boolean) : tag))
}

function reminderOf(draft: TaskDraft, due: DateTime, before?: Task) {
  const lead = leadOf(draft)
  if (Number.isNaN(lead)) return before?.reminderTime ?? ''
  return reminderAt(due, draft.timeMode === 'allday', lead)
}

/** The rule names the days that the user chose: a task that is put off later on takes none of them along. */
function repeatOf({ repeat, date }: TaskDraft, before?: Task) {
  const repeatType = repeatOptions.find(({ value }) => value === repeat)?.code ?? taskRepeat.none
  const same = before && repeat === repeatNameOf(before) ? before : undefined
  const isMoved = same?.dueDate.slice(0, 10) !== date
  const weekdays = isMoved && !same?.repeatDays.includes(',') ? '' : same?.repeatDays
  const { repeatEndDate: _, ...rule } = ruleOf(
    {
      repeatType,
      repeatInterval: same?.repeatInterval,
      repeatDays: repeat === 'workdays' ? workdays : weekdays,
      repeatNthDay: isMoved ? 0 : same?.repeatNthDay,
    },
    date,
  )
  return rule
}

/** The fields that the sheet writes; of the task as it was before, the rest stays. */
export function taskOf(draft: TaskDraft, day: Day, before?: Task) {
  const { title, note, date, endDate, time, timeMode, endTime, category, quadrant } = draft
  const due = date || time ? toDateTimeString(`${date || day} ${time || '00:00'}:00`) : ''
  return {
    title: title.trim(),
    description: note,
    timeMode: timeMode === 'allday' ? '' : timeMode,
    endTime: timeMode === 'range' ? endTime : '',
    priority: quadrant,
    tags: tagsWith(category, before?.tags ?? []),
    dueDate: due,
    endDate: timeMode === 'allday' && endDate > date ? endDate : '',
    reminderTime: reminderOf(draft, due, before),
    ...repeatOf(draft, before),
  }
}

/** The time as the sheet's head tells it. */
export function timeTagOf({ date, endDate, time, endTime, timeMode }: TaskDraft) {
  const day = date && longDayTitle(date)
  if (timeMode === 'allday') return day && endDate && endDate !== date ? `${day}-${longDayTitle(endDate)}` : day
  const times = timeMode === 'range' && time ? `${time}-${endTime || '结束'}` : time
  return [day, times].filter(Boolean).join(' ')
}
