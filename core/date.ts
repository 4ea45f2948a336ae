// Days and times as records hold them: texts of the local calendar, without a zone.
import { listOf, lookUp, textOf, toNumber } from './value'

/** '2026-01-31', or '' where there is none. */
export type Day = string
/** '09:30', or '' where there is none. */
export type Time = string
/** '2026-01-31T09:30:00', or '' where there is none. */
export type DateTime = string

const msPerDay = 86_400_000
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Some servers write a date as [year, month, day, hour, minute, second], its end left out where it is zero. */
export function dateArrayParts(value: unknown) {
  const [year = NaN, month = 1, day = 1, hour = 0, minute = 0, second = 0] = listOf(value).map(part =>
    toNumber(part, NaN),
  )
  const parts = { year, month, day, hour, minute, second }
  return Object.values(parts).some(Number.isNaN) ? undefined : parts
}

const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text)
const beginsWithTime = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(:\d\d)?/

/** A point in time. Texts are read in these two forms alone, which every browser understands alike. */
export function toDate(value: unknown): Date {
  if (value instanceof Date || typeof value === 'number') return new Date(value)
  const text = textOf(value)
  if (isDay(text)) return new Date(`${text}T00:00`)
  return new Date(beginsWithTime.test(text) ? text.replace(' ', 'T') : NaN)
}

function localParts(value: unknown) {
  if (value === null || value === undefined || value === '') return undefined // most dates of most records
  if (Array.isArray(value)) return dateArrayParts(value)
  const date = toDate(value)
  if (Number.isNaN(date.getTime())) return undefined
  return {
    year: date.getFullYear(),
    month: date.getMonth() + 1,
    day: date.getDate(),
    hour: date.getHours(),
    minute: date.getMinutes(),
    second: date.getSeconds(),
  }
}

export function toDateString(value: unknown): Day {
  if (typeof value === 'string' && isDay(value)) return value
  const parts = localParts(value)
  return parts ? `${String(parts.year).padStart(4, '0')}-${twoDigits(parts.month)}-${twoDigits(parts.day)}` : ''
}

export function toTimeString(value: unknown, withSeconds = false): Time {
  const length = withSeconds ? 8 : 5
  if (typeof value === 'string' && /^\d\d:\d\d(:\d\d)?$/.test(value)) return `${value}:00`.slice(0, length)
  const parts = localParts(value)
  return parts ? [parts.hour, parts.minute, parts.second].map(twoDigits).join(':').slice(0, length) : ''
}

/** A text keeps the clock time that it names, whatever zone follows, and stays without seconds if it has none. */
export function toDateTimeString(value: unknown): DateTime {
  const text = textOf(value)
  if (isDay(text)) return `${text}T00:00:00`
  const named = text.match(beginsWithTime)
  if (named) return named[0].replace(' ', 'T')
  const date = toDateString(value)
  return date && `${date}T${toTimeString(value, true)}`
}

/** Counted on the calendar, so that days of 23 or 25 hours change nothing; NaN when one of them is no day. */
export const daysBetween = (from: Day, to: Day) => dayNumber(to) - dayNumber(from)
/** For thousands of days: numbers are compared, and gone along, far quicker than texts. */
export const dayNumber = (day: Day) => Date.parse(day) / msPerDay

/** What UTC's clocks show; '' where there is no such time. */
function utcText(at: number): DateTime {
  const date = new Date(at)
  return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 19)
}
export const addDays = (day: Day, count: number): Day => utcText(Date.parse(day) + count * msPerDay).slice(0, 10)

/**
 * A day as people say it, by the calendar: "昨天", "3天前", "2天后". Where a page says far days in its own way, `far` gives
 * their text, and nothing for the near ones; it is told the days until then, negative for past ones.
 */
export function dayInWords(day: Day, today: Day, far?: (days: number) => string | undefined) {
  const days = daysBetween(today, day)
  if (Number.isNaN(days)) return ''
  const near = lookUp({ '-1': '昨天', 0: '今天', 1: '明天' }, days)
  return near ?? (far?.(days) || (days < 0 ? `${-days}天前` : `${days}天后`))
}

/** A far end for `dayInWords`: "2周前", "3月前". */
export function weeksAgo(days: number) {
  if (days <= -30) return `${Math.floor(-days / 30)}月前`
  return days <= -7 ? `${Math.floor(-days / 7)}周前` : ''
}

/** How long ago a moment was: "刚刚", "5分钟前"; a week and more are told by the day. Both in milliseconds. */
export function timeAgo(at: number, now: number) {
  const minutes = Math.floor((now - at) / 60_000)
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes}分钟前`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}小时前`
  if (minutes < 7 * 24 * 60) return `${Math.floor(minutes / 60 / 24)}天前`
  return new Date(at).toLocaleDateString('zh-CN')
}

/** 1 Monday to 7 Sunday. */
export const weekdayOf = (day: Day) => new Date(day).getUTCDay() || 7

/** The Monday of the week that the day belongs to. */
export const mondayOf = (day: Day) => addDays(day, 1 - weekdayOf(day))

/** Clock times of certain days or of any day, without regard to zones. */
const clock = (time: DateTime | Time) => Date.parse(`${time.includes('T') ? time.slice(0, 16) : `2000-01-01T${time}`}Z`)
export const minutesBetween = (from: DateTime | Time, to: DateTime | Time) => (clock(to) - clock(from)) / 60_000
export const addMinutes = (time: DateTime | Time, count: number): DateTime => utcText(clock(time) + count * 60_000)

/** The same month and day in another year; 29 February is kept on the 28th where there is none. */
export function inYear(day: Day, year: number): Day {
  const [, month = 1, date = 1] = day.split('-').map(Number)
  const lastOfMonth = new Date(Date.UTC(year, month, 0)).getUTCDate()
  return `${year}-${twoDigits(month)}-${twoDigits(Math.min(date, lastOfMonth))}`
}

function nextDay(value: unknown, repeating: boolean, now: Date): Day {
  const day = toDateString(value)
  if (!repeating || !day) return day
  const thisYear = inYear(day, now.getFullYear())
  return thisYear >= toDateString(now) ? thisYear : inYear(day, now.getFullYear() + 1)
}

/** The day itself or, repeating every year, its next return from today on; at local midnight. */
export function nextOccurrence(value: unknown, repeating = false, now = new Date()): Date | undefined {
  const date = toDate(nextDay(value, repeating, now))
  return Number.isNaN(date.getTime()) ? undefined : date
}

/** Negative for a day that is past and doesn't repeat; 0 without a day. */
export const daysUntilNext = (value: unknown, repeating = false, now = new Date()) =>
  daysBetween(toDateString(now), nextDay(value, repeating, now)) || 0

export const daysUntil = (value: unknown, now = new Date()) => daysUntilNext(value, false, now)
