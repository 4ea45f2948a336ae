// What people are told by itself: of which kinds it is, and in which words it shows. Server and device share the kinds.
import { type DateTime, dayInWords, timeAgo, toDate, toDateTimeString } from './date'
import { weekdayTitle } from './month'
import type { ReminderConfig } from './setting'
import { cleaned, fieldsOf, type Id, idOf, lookUp, textOf, toNumber } from './value'

interface ReminderType {
  icon: string
  tag: string
  /** The switch of the user's settings that turns it off; those without one follow the master switch alone. */
  setting?: keyof ReminderConfig
  /** Worth nothing once its moment is over: one that was missed isn't made later. */
  isFleeting?: true
}
const reminderTypes = {
  TASK: { icon: '📋', tag: '任务提醒', setting: 'taskEnabled' },
  DIARY: { icon: '📝', tag: '日记提醒', setting: 'diaryEnabled', isFleeting: true },
  ANNIVERSARY: { icon: '🎉', tag: '纪念日提醒', setting: 'anniversaryEnabled' },
  GOAL: { icon: '🎯', tag: '目标提醒', setting: 'goalEnabled' },
  COURSE: { icon: '📅', tag: '课程提醒', setting: 'scheduleEnabled', isFleeting: true },
  EXAM: { icon: '📅', tag: '考试提醒', setting: 'scheduleEnabled' },
  HABIT: { icon: '✅', tag: '习惯提醒', isFleeting: true },
  FOCUS: { icon: '🎯', tag: '专注提醒', isFleeting: true },
  PERIOD: { icon: '🌸', tag: '周期提醒', setting: 'periodEnabled' },
  SERVICE: { icon: '💬', tag: '客服消息' },
  SYSTEM: { icon: '⚙️', tag: '系统通知' },
} as const satisfies Record<string, ReminderType>
export type ReminderKind = keyof typeof reminderTypes
export const reminderType = (type: string): ReminderType => lookUp(reminderTypes, type) ?? { icon: '🔔', tag: '通知' }

export interface NotificationItem {
  id: Id
  type: string
  title: string
  content: string
  createTime: DateTime
  /** One flag under two names. */
  readStatus: 0 | 1
  read: boolean
  /** The record that it is about, or ''. */
  relatedId: Id
}

export function normalizeNotification(value?: unknown): NotificationItem {
  const record = fieldsOf(value)
  const read = Boolean(Number(record.readStatus ?? record.read))
  return cleaned(record, {
    id: idOf(record.id),
    type: textOf(record.type),
    title: textOf(record.title),
    content: textOf(record.content),
    createTime: toDateTimeString(record.madeAt ? new Date(toNumber(record.madeAt)) : record.createTime),
    readStatus: read ? 1 : 0,
    read,
    relatedId: idOf(record.relatedId),
  })
}

/** "5分钟前", "昨天 21:00", "周一 09:00", "01-31 09:00" */
export function notificationTime(createTime: DateTime, now: Date) {
  if (!createTime) return ''
  const [day, time] = [createTime.slice(0, 10), createTime.slice(11, 16)]
  const today = toDateTimeString(now).slice(0, 10)
  if (day >= today) return timeAgo(toDate(createTime).getTime(), now.getTime())
  return `${dayInWords(day, today, days => (days > -7 ? weekdayTitle(day) : day.slice(5)))} ${time}`
}

/** What a phone shows of new notifications, and what a tap opens: of several the list. */
export interface Announcement {
  title: string
  text: string
  about: { id: Id; type: string; relatedId: Id }
}

/** Without details, or to strangers, nothing but their kinds. */
export function announce(items: readonly NotificationItem[], showDetail: boolean): Announcement {
  const [first = normalizeNotification()] = items
  const isOne = items.length === 1
  const about = { id: first.id, type: isOne ? first.type : '', relatedId: isOne ? first.relatedId : '' }
  const tags = [...new Set(items.map(({ type }) => reminderType(type).tag))].join('、')
  if (!showDetail) return { title: tags, text: '', about }
  const title = isOne ? first.title || tags : `${items.length} 条新提醒`
  const text = isOne ? first.content : items.map(({ title }) => title).join('、')
  return { title: title.slice(0, 100), text: text.slice(0, 200), about }
}
