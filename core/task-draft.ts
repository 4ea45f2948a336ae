// What the schedule tab's sheet holds while a task is written, and the task that it becomes.
import { type AgendaFilter, isScheduleTag, type ScheduleItem } from './agenda'
import { addMinutes, type DateTime, type Day, minutesBetween, type Time, toDateTimeString } from './date'
import { dayTitle } from './month'
import { type Task, taskRepeat } from './task'

export type TimeMode = 'time' | 'range' | 'allday'

export const repeatOptions = [
  { value: 'daily', text: '每天', code: taskRepeat.daily },
  { value: 'weekly', text: '每周', code: taskRepeat.weekly },
  { value: 'monthly', text: '每月', code: taskRepeat.monthly },
  { value: 'workdays', text: '工作日', code: taskRepeat.weekly },
] as const

/** Minutes before the due time. */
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

export interface TaskDraft {
  title: string
  note: string
  date: Day
  time: Time
  /** Of a task that lasts all day; only shown. */
  endDate: Day
  endTime: Time
  timeMode: TimeMode
  category: string
  quadrant: number
  /** '' for a task that doesn't repeat. */
  repeat: string
  /** NaN for a reminder that stands at a time of its own. */
  lead: number
}

/** A new task starts as what the tab in front of the user shows. */
export const newDraft = (filter: AgendaFilter, today: Day): TaskDraft => ({
  title: '',
  note: '',
  date: ['schedule', 'repeat', 'today'].includes(filter) ? today : '',
  time: '',
  endDate: '',
  endTime: '10:00',
  timeMode: 'allday',
  category: '',
  quadrant: 4,
  repeat: filter === 'repeat' ? 'daily' : '',
  lead: onTime.value,
})

function leadOf({ dueDate, reminderTime }: Task) {
  if (!reminderTime) return noReminder.value
  const lead = dueDate ? minutesBetween(reminderTime, dueDate) : NaN
  return reminderOptions.some(({ value }) => value === lead) ? lead : NaN
}

/** An entry of the agenda, opened; a course comes without a task. */
export const draftOf = (item: ScheduleItem, task?: Task): TaskDraft => ({
  title: item.title,
  note: item.note,
  date: item.date,
  time: item.time,
  endDate: '',
  endTime: item.endTime || '10:00',
  timeMode: item.endTime ? 'range' : item.time ? 'time' : 'allday',
  category: item.category,
  quadrant: item.quadrant,
  repeat: item.repeatType,
  lead: task ? leadOf(task) : onTime.value,
})

const hourLater = (time: Time) => addMinutes(time, 60).slice(11, 16)

/** The draft with another way to tell its time, and what that needs. */
export function withTimeMode(draft: TaskDraft, timeMode: TimeMode, today: Day): TaskDraft {
  const date = draft.date || today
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

function reminderOf(lead: number, due: DateTime, before?: Task) {
  if (Number.isNaN(lead)) return before?.reminderTime ?? ''
  return due && lead !== noReminder.value ? addMinutes(due, -lead) : ''
}

/** The fields that the sheet writes; of the task as it was before, the rest stays. */
export function taskOf(draft: TaskDraft, today: Day, before?: Task) {
  const { title, note, date, time, timeMode, endTime, category, quadrant, repeat, lead } = draft
  const due = date || time ? toDateTimeString(`${date || today} ${time || '00:00'}:00`) : ''
  const repeatType = repeatOptions.find(({ value }) => value === repeat)?.code ?? taskRepeat.none
  const isSameRepeat = before?.repeatType === repeatType
  return {
    title: title.trim(),
    description: note,
    timeMode: timeMode === 'allday' ? '' : timeMode,
    endTime: timeMode === 'range' ? endTime : '',
    priority: quadrant,
    tags: tagsWith(category, before?.tags ?? []),
    dueDate: due,
    reminderTime: reminderOf(lead, due, before),
    repeatType,
    repeatInterval: isSameRepeat ? before.repeatInterval : 1,
  }
}

const longDay = (day: Day) => `${day.slice(0, 4)}年${dayTitle(day)}`

/** The time as the sheet's head tells it. */
export function timeTagOf({ date, endDate, time, endTime, timeMode }: TaskDraft) {
  const day = date && longDay(date)
  if (timeMode === 'allday') return day && endDate && endDate !== date ? `${day}-${longDay(endDate)}` : day
  const times = timeMode === 'range' && time ? `${time}-${endTime || '结束'}` : time
  return [day, times].filter(Boolean).join(' ')
}
