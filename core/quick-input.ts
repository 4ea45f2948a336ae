// A line of plain Chinese that becomes a record: 明天下午3点 交房租 #家.
import { addDays, type DateTime, type Day, type Time, weekdayOf } from './date'
import { endOfMonth } from './month'
import { numberOf } from './numeral'
import type { Task } from './task'
import type { Draft } from './value'
import { readWhen } from './when'

/** What a line is read as. */
export interface QuickInput {
  /** What it becomes. */
  entityType: 'task'
  title: string
  dueDate: Day
  dueTime: Time
  tags: string[]
  priority: number
  /** Yuan; 0 where none are named. */
  amount: number
}

/** Words that tell a day, by what they mean; of several the first counts. */
export const voiceTimeKeywords = {
  today: ['今天', '今日'],
  tomorrow: ['明天', '明日'],
  week: ['本周', '这周'],
  month: ['本月', '这个月'],
} as const
type TimeType = keyof typeof voiceTimeKeywords

export function timeInfoOf(text: string) {
  for (const type of Object.keys(voiceTimeKeywords) as TimeType[]) {
    const word = voiceTimeKeywords[type].find(each => text.includes(each))
    if (word) return { type, text: word }
  }
  return null
}

/** The week ends on Saturday. */
export const resolveRelativeDueDate = (type: TimeType, today: Day): Day =>
  ({
    today,
    tomorrow: addDays(today, 1),
    week: addDays(today, 6 - (weekdayOf(today) % 7)),
    month: endOfMonth(today),
  })[type]

export function priorityWordOf(text: string) {
  if (text.includes('重要紧急')) return 'high'
  return /重要|紧急/.test(text) ? 'medium' : null
}
const priorityOf = (text: string) => ({ high: 1, medium: 2, low: 4 })[priorityWordOf(text) ?? 'low']

/** 一块蛋糕 and 三元桥 are no money: one character alone counts only where nothing follows. */
const prices = [
  /[¥￥]\s*(\d[\d,]*(?:\.\d+)?)/,
  /(\d[\d,]*(?:\.\d+)?|[零一二两三四五六七八九十百千万]{2,})\s*(?:元|块(?:([\d一二三四五六七八九])毛?(?![\d个]))?)/,
  /([一二两三四五六七八九十])(?:元|块([一二三四五六七八九])?)[毛钱]?(?=$|[\s，。,.、])/,
]
/** The yuan that a text names; nothing where it names none. */
export function priceIn(text: string): number | undefined {
  const [, yuan, tenths = ''] = prices.map(price => price.exec(text)).find(Boolean) ?? []
  return yuan ? Math.round(10 * numberOf(yuan) + numberOf(tenths)) / 10 : undefined
}

const tag = /[#＃]([^\s#＃，。,、；;！!？?]+)/g
const edges = /^[\s，、。,.；;：:]+|[\s，、。,.；;：:]+$/g

/** Words that are no date stay in the title. */
export function readQuickInput(line: string, now: DateTime): QuickInput {
  const words = line.replace(tag, ' ')
  const { day, time, rest } = readWhen(words, now)
  const vague = timeInfoOf(words)
  const title = rest.replace(edges, '').replace(/\s+/g, ' ')
  return {
    entityType: 'task',
    title: title || line.trim(),
    dueDate: day || (vague ? resolveRelativeDueDate(vague.type, now.slice(0, 10)) : ''),
    dueTime: time,
    tags: [...new Set([...line.matchAll(tag)].map(([, name = '']) => name))],
    priority: priorityOf(words),
    amount: priceIn(words) ?? 0,
  }
}

/** The task that a line becomes. */
export function taskOfLine(line: string, now: DateTime) {
  const { title, tags, priority, dueDate, dueTime } = readQuickInput(line, now)
  return {
    title,
    tags,
    priority,
    dueDate: dueDate && `${dueDate}T${dueTime || '00:00'}:00`,
    timeMode: dueTime && 'time',
  } satisfies Draft<Task>
}
