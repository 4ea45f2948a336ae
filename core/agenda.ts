// Everything planned in one list: tasks at their due time, courses on their weekday of the week that is looked at.
import type { SyncState } from './change'
import type { Course } from './course'
import { addDays, type Day, mondayOf, type Time } from './date'
import { datedTitle } from './month'
import { workdays } from './repeat'
import { lastDayOf, type Task, taskRepeat } from './task'
import { compareTexts, type Fields, finder, lookUp, textOf } from './value'

export const scheduleTags = [
  { name: '工作', emoji: '💼' },
  { name: '健康', emoji: '💪' },
  { name: '学习', emoji: '📚' },
  { name: '个人', emoji: '👤' },
  { name: '生活', emoji: '🏠' },
  { name: '家庭', emoji: '👨‍👩‍👧‍👦' },
  { name: '娱乐', emoji: '🎮' },
  { name: '其他', emoji: '📌' },
] as const
export const isScheduleTag = (text: string) => scheduleTags.some(({ name }) => name === text)

const repeatNames = { [taskRepeat.daily]: 'daily', [taskRepeat.weekly]: 'weekly', [taskRepeat.monthly]: 'monthly' }
/** How a task repeats, as the schedule tab offers it; '' when it doesn't. */
export const repeatNameOf = ({ repeatType, repeatDays }: Task) =>
  repeatType === taskRepeat.weekly && repeatDays === workdays ? 'workdays' : (lookUp(repeatNames, repeatType) ?? '')

export interface ScheduleItem {
  /** A course and a task may have the same id; their keys differ. */
  key: string
  id: string
  sourceType: 'task' | 'schedule'
  type: 'task' | 'schedule' | 'repeat'
  title: string
  /** '' for what has no day of its own. */
  date: Day
  /** The last of its days; most have one only. */
  endDate: Day
  time: Time
  endTime: Time
  timeMode: string
  completed: boolean
  category: string
  /** 1 to 4: important and urgent, important, urgent, neither. */
  quadrant: number
  isOverdue: boolean
  isRepeat: boolean
  repeatType: string
  note: string
  /** The record itself: it tells what the server hasn't got of it. */
  sync: SyncState
}

function defaultQuadrant(category: string, isTimed: boolean) {
  if (!isTimed) return 4
  if (['工作', '学习'].includes(category)) return 1
  return ['健康', '个人'].includes(category) ? 2 : 3
}

/** Courses come back every week: this one stands in the week of `day`. */
export function courseToScheduleItem(course: Course & SyncState, day: Day): ScheduleItem {
  const { teacher, category, classroom, remark }: Fields = { ...course }
  const tag = [teacher, category, classroom, remark].map(text => textOf(text).trim()).find(isScheduleTag) ?? '其他'
  const weekday = Math.min(Math.max(Math.trunc(course.weekDay), 1), 7)
  const date = addDays(mondayOf(day), weekday - 1)
  return {
    key: `schedule ${course.id}`,
    id: String(course.id),
    sourceType: 'schedule',
    type: 'schedule',
    title: course.courseName || '未命名日程',
    date,
    endDate: date,
    time: course.startTime,
    endTime: course.endTime,
    timeMode: '',
    completed: false,
    category: tag,
    quadrant: defaultQuadrant(tag, true),
    isOverdue: false,
    isRepeat: false,
    repeatType: '',
    note: course.remark,
    sync: course,
  }
}

export function taskToScheduleItem(task: Task & SyncState, today: Day): ScheduleItem {
  const date = task.dueDate.slice(0, 10)
  const dueTime = task.dueDate.slice(11, 16)
  // midnight is a time only where one was entered
  const time = dueTime === '00:00' && !task.timeMode ? '' : dueTime
  const isRepeat = task.repeatType > 0
  const category = task.tags.find(isScheduleTag) ?? ''
  const isQuadrant = task.priority >= 1 && task.priority <= 4
  return {
    key: `task ${task.id}`,
    id: String(task.id),
    sourceType: 'task',
    type: isRepeat ? 'repeat' : date ? 'schedule' : 'task',
    title: task.title || task.description || '未命名事项',
    date,
    endDate: lastDayOf(task),
    time,
    endTime: task.endTime,
    timeMode: task.timeMode || (task.endTime ? 'range' : time ? 'time' : date ? 'allday' : ''),
    completed: task.completed,
    category,
    quadrant: isQuadrant ? task.priority : defaultQuadrant(category, date !== ''),
    isOverdue: date !== '' && lastDayOf(task) < today && !task.completed,
    isRepeat,
    repeatType: isRepeat ? repeatNameOf(task) : '',
    note: task.description,
    sync: task,
  }
}

/** "1月31日 09:30-10:30", "1月31日 全天"; '' for what has no time. */
export function timeTextOf({ type, date, endDate, time, endTime, timeMode }: ScheduleItem, today: Day) {
  if (type === 'task' || !date) return ''
  const end = timeMode === 'range' && endTime ? `-${endTime}` : ''
  const days = [date, endDate].slice(0, endDate > date ? 2 : 1).map(day => datedTitle(day, today))
  return `${days.join('-')} ${time ? time + end : '全天'}`
}

export const isOn = ({ date, endDate }: ScheduleItem, day: Day) => date !== '' && date <= day && day <= endDate

const filters = {
  all: () => true,
  /** The day that is looked at, and whatever is late. */
  today: (item: ScheduleItem, day: Day) => isOn(item, day) || item.isOverdue,
  schedule: ({ date, isRepeat }: ScheduleItem) => date !== '' && !isRepeat,
  task: ({ date, isRepeat }: ScheduleItem) => date === '' && !isRepeat,
  repeat: ({ isRepeat }: ScheduleItem) => isRepeat,
}
export type AgendaFilter = keyof typeof filters
export type AgendaSort = 'time' | 'importance' | 'free'

export interface AgendaView {
  today: Day
  /** The day that is looked at. */
  day: Day
  filter: AgendaFilter
  search: string
  hidesCompleted: boolean
  sort: AgendaSort
  /** Keys in the user's own order. */
  order: readonly string[]
}

/** By time. What was done on past days comes last, the latest first. */
function inTime(today: Day) {
  const undated = '~'
  const isPast = ({ completed, date, endDate }: ScheduleItem) => completed && date !== '' && endDate < today
  return (a: ScheduleItem, b: ScheduleItem) => {
    const [days, times] = [compareTexts(a.date || undated, b.date || undated), compareTexts(a.time, b.time)]
    if (isPast(a) && isPast(b)) return -days || times
    return Number(isPast(a)) - Number(isPast(b)) || days || times
  }
}

function sorted(items: ScheduleItem[], { sort, order, today }: AgendaView) {
  if (sort === 'importance') return items.sort((a, b) => a.quadrant - b.quadrant)
  if (sort === 'time') return items.sort(inTime(today))
  const places = new Map(order.map((key, place) => [key, place]))
  const placeOf = ({ key }: ScheduleItem) => places.get(key) ?? order.length
  return items.sort((a, b) => placeOf(a) - placeOf(b))
}

/** What is on screen, in its order. */
export function visibleItems(items: readonly ScheduleItem[], view: AgendaView) {
  const isFound = finder(view.search)
  const isWanted = filters[view.filter]
  const found = items.filter(
    item => !(view.hidesCompleted && item.completed) && isFound(item.title) && isWanted(item, view.day),
  )
  return sorted(found, view)
}

/** Takes one out and puts it where it is dropped. */
export function moved<Item>(order: readonly Item[], from: number, to: number) {
  const rest = [...order]
  rest.splice(to, 0, ...rest.splice(from, 1))
  return rest
}
