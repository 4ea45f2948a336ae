import { type DateTime, type Day, type Time, toDateString, toDateTimeString, toTimeString } from './date'
import { dateTime, day, flag, id, oneOf, text, things, whole, within, words } from './fields'
import { leadOf } from './lead'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { merged, withOwnIds } from './merge'
import {
  cleaned,
  compareTexts,
  type Draft,
  type Fields,
  fieldsOf,
  type Id,
  idField,
  idOf,
  joinList,
  listOf,
  parseJson,
  parseList,
  textOf,
  toInteger,
  toNumber,
} from './value'

/** The quadrants of urgency and importance. */
export const taskPriorities = [
  { value: 1, label: '重要且紧急', shortLabel: '立刻处理', roman: 'I' },
  { value: 2, label: '重要不紧急', shortLabel: '持续推进', roman: 'II' },
  { value: 3, label: '紧急不重要', shortLabel: '尽快安排', roman: 'III' },
  { value: 4, label: '不重要不紧急', shortLabel: '低优先级', roman: 'IV' },
] as const

export const taskStatus = { open: 0, doing: 1, done: 2, cancelled: 3 } as const
export const taskStatusLabel = (status: number) => ['未开始', '进行中', '已完成', '已取消'][status] ?? '未知'

/** A rule that one task carries at a time: when it is done, the next one takes it over (repeat.ts). */
export const taskRepeat = { none: 0, daily: 1, weekly: 2, monthly: 3 } as const

/** Characters that the task form takes. */
export const taskLimits = { title: 100, description: 500, tag: 20 } as const

export interface Subtask {
  /** Tells it from the others of its task, also when it is renamed; '' until it is saved. */
  id: string
  title: string
  completed: boolean
  reminderTime: DateTime
}

export interface Task {
  id: Id
  title: string
  description: string
  /** 1 to 4; 0 where the server sent none. */
  priority: number
  status: number
  completed: boolean
  /** At 00:00 it means the day without a time. */
  dueDate: DateTime
  /** The last day of a task that lasts several, all day long; '' for any other. */
  endDate: Day
  /** How the due time was entered: 'time' (a start), 'range' (a start and an end) or ''. */
  timeMode: string
  endTime: Time
  embeddedMeta: Fields
  reminderTime: DateTime
  tags: string[]
  parentId: Id
  repeatType: number
  repeatEndDate: DateTime
  repeatInterval: number
  /** Weekdays from 0, Sunday, to 6: as the server keeps them, '1,3,5', and as a list. */
  repeatDays: string
  repeatWeekdays: number[]
  /** The day of the month, under two names. */
  repeatNthDay: number
  monthDay: number
  sortOrder: number
  /** The family or team that sees it, and the membership of whoever is to do it. */
  familyId: Id
  teamId: Id
  assigneeId: Id
  createTime: DateTime
  createdAt: DateTime
  /** When it was done, as the server has it; '' where that isn't known yet. */
  completeTime: DateTime
  isDoneByOther: boolean
  subtasks: Subtask[]
}

/** Begins the block at the end of a description that tells how the task's time was entered. */
export const embeddedMetaMarker = '[TALLORA_META]'

/** Splits a description into its own text and the block. A damaged block is left in the text. */
export function parseEmbeddedMeta(description: unknown): { content: string; meta: Fields } {
  const text = textOf(description)
  const at = text.lastIndexOf(embeddedMetaMarker)
  if (at < 0) return { content: text, meta: {} }
  const meta = parseJson(text.slice(at + embeddedMetaMarker.length).trim() || '{}')
  return meta === undefined
    ? { content: text, meta: {} }
    : { content: text.slice(0, at).trimEnd(), meta: fieldsOf(meta) }
}

/** Writes the block anew, or leaves the text alone where there is nothing to keep. */
export function appendTaskMeta(description: unknown, { timeMode, endTime }: { timeMode?: string; endTime?: string }) {
  const content = parseEmbeddedMeta(description).content.trimEnd()
  const meta = JSON.stringify({ timeMode: timeMode || undefined, endTime: endTime || undefined })
  if (meta === '{}') return content
  return (content && `${content}\n\n`) + embeddedMetaMarker + meta
}

/** The text and the time range: from the block or, for a record that was split before, from its own fields. */
function readDescription(record: Fields) {
  const { content, meta } = parseEmbeddedMeta(record.description)
  const time = Object.keys(meta).length ? meta : record
  return {
    description: content,
    embeddedMeta: meta,
    timeMode: textOf(time.timeMode),
    endTime: toTimeString(time.endTime),
  }
}

export const noteOf = (description: unknown) => parseEmbeddedMeta(description).content
/** The note and the time travel in one text: who changed one of them leaves the other as it is. */
export function mergeDescriptions(...texts: [before: unknown, older: unknown, newer: unknown]) {
  const [before, older, newer] = texts.map(parseEmbeddedMeta)
  const { content, meta } = merged(before, older, newer) as ReturnType<typeof parseEmbeddedMeta>
  return appendTaskMeta(content, meta)
}

const subtasksOf = (value: unknown) => withOwnIds(listOf(value).map(normalizeSubtask))
function normalizeSubtask(value: unknown): Subtask {
  const subtask = fieldsOf(value)
  return cleaned(subtask, {
    id: textOf(subtask.id),
    title: textOf(subtask.title),
    completed: Boolean(subtask.completed),
    reminderTime: toDateTimeString(subtask.reminderTime),
  })
}

export const taskTexts = limitTexts('task', {
  title: usualTexts.title,
  description: { name: '描述', longest: 2000 },
  tags: usualTexts.tags,
})

/** What a template says about the tasks that are made from it, too. */
export const taskPlan = {
  title: limited(taskTexts.title).required,
  description: limited(taskTexts.description).merging(mergeDescriptions, noteOf),
  priority: within(1, 4).named('优先级'),
  tags: limited(taskTexts.tags, words),
  repeatType: oneOf(0, 1, 2, 3).named('重复方式'),
  repeatInterval: whole.or(1).named('重复间隔'),
  repeatDays: words(20).named('重复日'),
  repeatNthDay: whole.or(null).named('重复日'),
  subtasks: things(
    { title: text(200).named('子任务标题'), completed: flag, reminderTime: dateTime.named('提醒时间') },
    100,
  ).named('子任务').byHand,
}

export const taskFields = takes('task', {
  ...taskPlan,
  status: oneOf(0, 1, 2, 3).named('状态'),
  dueDate: dateTime.named('截止日期'),
  reminderTime: dateTime.named('提醒时间'),
  /** Minutes before: it is this that is kept of a task with a day. */
  reminderLead: whole.or(null).named('提醒时间'),
  endDate: day.named('结束日期'),
  parentId: id.tiedTo('task'),
  familyId: id.or(null).tiedTo('group'),
  teamId: id.or(null).tiedTo('group'),
  /** Who of the group is to do it: his membership. */
  assigneeId: id.or(null).tiedTo('member'),
  repeatEndDate: dateTime.named('重复结束日期'),
  sortOrder: whole,
})

/** So many of them fill a phone's screen. */
export const firstScreen = 6
/** What is due first of records as the server sends them. */
export const firstDue = (records: readonly Fields[]) =>
  records
    .filter(({ status, dueDate }) => dueDate && status !== taskStatus.done)
    .sort((a, b) => compareTexts(textOf(a.dueDate), textOf(b.dueDate)))
    .slice(0, firstScreen)

export function normalizeTask(value?: unknown): Task {
  const record = fieldsOf(value)
  const { description, embeddedMeta, timeMode, endTime } = readDescription(record)
  const status = toNumber(record.status)
  const repeatDays = parseList(record.repeatDays).map(day => toNumber(day, day))
  const repeatNthDay = toNumber(record.repeatNthDay, toNumber(record.monthDay, 1))
  const createTime = toDateTimeString(record.createTime || record.createdAt)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    description,
    embeddedMeta,
    timeMode,
    endTime,
    priority: toNumber(record.priority),
    status,
    completed: status === taskStatus.done,
    dueDate: toDateTimeString(record.dueDate),
    endDate: toDateString(record.endDate),
    reminderTime: toDateTimeString(record.reminderTime),
    tags: parseList(record.tags),
    parentId: idOf(record.parentId) || 0,
    repeatType: toNumber(record.repeatType),
    repeatEndDate: toDateTimeString(record.repeatEndDate),
    repeatInterval: toNumber(record.repeatInterval, 1),
    repeatDays: joinList(repeatDays),
    repeatWeekdays: repeatDays.map(day => toNumber(day)),
    repeatNthDay,
    monthDay: repeatNthDay,
    sortOrder: toNumber(record.sortOrder),
    familyId: idOf(record.familyId),
    teamId: idOf(record.teamId),
    assigneeId: idOf(record.assigneeId),
    createTime,
    createdAt: createTime,
    completeTime: toDateTimeString(record.completeTime),
    isDoneByOther: record.isDoneByOther === true,
    subtasks: subtasksOf(record.subtasks),
  })
}

/** The day after which an open task is late; '' where it has none. */
export const lastDayOf = ({ dueDate, endDate }: Pick<Task, 'dueDate' | 'endDate'>): Day =>
  endDate || dueDate.slice(0, 10)

function payloadDate(value: unknown): DateTime | null {
  const text = toDateTimeString(value)
  return text.length === 'YYYY-MM-DDTHH:mm'.length ? `${text}:00` : text || null
}

function payloadWeekdays(days: unknown) {
  if (!Array.isArray(days)) return textOf(days)
  return joinList(days.map(day => toInteger(day, '')))
}

/**
 * What every create and update sends. The time range travels at the end of the description, written from `timeMode`
 * and `endTime`: whoever takes the range away from a task passes both as ''.
 */
export function buildTaskPayload(task: Draft<Task>) {
  const [dueDate, reminderTime] = [payloadDate(task.dueDate), payloadDate(task.reminderTime)]
  const title = textOf(task.title).trim()
  if (!title) console.error('[任务] 标题不能为空:', task.id)
  const { description, ...time } = readDescription(fieldsOf(task))
  return {
    title,
    description: appendTaskMeta(description, time),
    priority: toInteger(task.priority) || 1,
    status: toInteger(task.status),
    dueDate,
    endDate: toDateString(task.endDate) || null,
    reminderTime,
    reminderLead: leadOf({ dueDate, reminderTime }),
    tags: joinList(task.tags),
    parentId: idOf(task.parentId) || 0,
    repeatType: toInteger(task.repeatType),
    repeatEndDate: payloadDate(task.repeatEndDate),
    repeatInterval: toInteger(task.repeatInterval) || 1,
    repeatDays: payloadWeekdays(task.repeatDays || task.repeatWeekdays),
    repeatNthDay: toInteger(task.repeatNthDay || task.monthDay) || null,
    sortOrder: toInteger(task.sortOrder),
    familyId: idOf(task.familyId) || null,
    teamId: idOf(task.teamId) || null,
    assigneeId: idOf(task.assigneeId) || null,
    // at the end: behind them, every further field would take many times as long, and thousands are moved at once
    ...idField(task),
    ...(Array.isArray(task.subtasks) && { subtasks: subtasksOf(task.subtasks) }),
  }
}
