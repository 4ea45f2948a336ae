import { type Day, daysBetween, daysUntilNext, inYear, toDate, toDateString } from './date'
import { day, flag, text, whole } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, percentOf, textOf, toNumber } from './value'

export interface Countdown {
  id: Id
  title: string
  targetDate: Day
  /** One of `countdownTypes`. */
  type: number
  /** Returns every year; one flag under two names. */
  isRepeat: boolean
  isRepeating: boolean
  description: string
  icon: string
  /** One thing with `gradient`, whose first colour it is. */
  backgroundColor: string
  gradient: string
  sortOrder: number
  /** As of the moment when the record came; screens count anew. */
  remainingDays: number
}

const typeRows = [
  ['birthday', '生日', '🎂', '#f97316'],
  ['wedding', '结婚纪念日', '💍', '#ef4444'],
  ['memorial', '纪念日', '⭐', '#f59e0b'],
  ['love', '恋爱纪念日', '🌸', '#ec4899'],
  ['other', '其他', '🎁', '#3b82f6'],
] as const
export const countdownTypes = typeRows.map(([key, label, emoji, color], i) => ({
  key,
  type: i + 1,
  label,
  emoji,
  color,
  /** The same at 12 % opacity. */
  tint: `${color}1f`,
}))
export const countdownType = (type: unknown) =>
  countdownTypes.find(known => known.type === type || known.key === type) ?? countdownTypes.at(-1)!

const typeOf = (type: unknown) => countdownTypes.find(({ key }) => key === type)?.type ?? toNumber(type ?? 1, 1)

export const countdownGradients = [
  'linear-gradient(135deg, #667eea 0%, #764ba2 100%)',
  'linear-gradient(135deg, #f093fb 0%, #f5576c 100%)',
  'linear-gradient(135deg, #4facfe 0%, #00f2fe 100%)',
  'linear-gradient(135deg, #43e97b 0%, #38f9d7 100%)',
  'linear-gradient(135deg, #fa709a 0%, #fee140 100%)',
  'linear-gradient(135deg, #30cfd0 0%, #330867 100%)',
] as const

const defaultColor = '#667eea'

/** From the colour to the same colour at 80 % opacity. */
export const buildGradient = (color = defaultColor) => `linear-gradient(135deg, ${color} 0%, ${color}CC 100%)`

export const colorFromGradient = (gradient: unknown) => textOf(gradient).match(/#[0-9a-f]{3,8}/i)?.[0] ?? defaultColor

/** The gradient that was chosen: the server keeps its first colour alone. */
export const countdownGradient = ({ backgroundColor }: Countdown): string =>
  countdownGradients.find(gradient => colorFromGradient(gradient) === backgroundColor) ?? buildGradient(backgroundColor)

export const countdownTexts = limitTexts('countdown', {
  title: usualTexts.title,
  description: { name: '描述', longest: 1000 },
})

export const countdownFields = takes('countdown', {
  title: limited(countdownTexts.title),
  targetDate: day.named('日期'),
  type: whole.or(1).named('类型'),
  isRepeat: flag,
  description: limited(countdownTexts.description),
  icon: text(50).or('calendar').chosen,
  backgroundColor: text(20).named('颜色').chosen,
  sortOrder: whole,
})

export function normalizeCountdown(value?: unknown): Countdown {
  const record = fieldsOf(value)
  const isRepeat = Boolean(record.isRepeat ?? record.isRepeating)
  const targetDate = toDateString(record.targetDate)
  const backgroundColor = textOf(record.backgroundColor) || colorFromGradient(record.gradient)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    targetDate,
    type: typeOf(record.type),
    isRepeat,
    isRepeating: isRepeat,
    description: textOf(record.description),
    icon: textOf(record.icon) || 'calendar',
    backgroundColor,
    gradient: textOf(record.gradient) || buildGradient(backgroundColor),
    sortOrder: toNumber(record.sortOrder),
    remainingDays: toNumber(record.remainingDays ?? daysUntilNext(targetDate, isRepeat)),
  })
}

/** The gradient doesn't travel: its first colour stands for it. */
export function buildCountdownPayload(countdown: Draft<Countdown>) {
  const targetDate = toDateString(countdown.targetDate)
  if (!targetDate) console.error('[纪念日] 无效的目标日期:', countdown.id)
  return {
    ...idField(countdown),
    title: textOf(countdown.title).trim(),
    targetDate,
    type: typeOf(countdown.type),
    isRepeat: Boolean(countdown.isRepeat ?? countdown.isRepeating),
    description: textOf(countdown.description),
    icon: textOf(countdown.icon) || 'calendar',
    backgroundColor: textOf(countdown.backgroundColor) || colorFromGradient(countdown.gradient),
    sortOrder: toNumber(countdown.sortOrder),
  }
}

/** Days until its next return; negative for a day that is over for good. */
export const daysLeft = ({ targetDate, isRepeat }: Countdown, today: Day) =>
  daysUntilNext(targetDate, isRepeat, toDate(today))

/** Whole groups by how soon they come, each in order; what is over for good stands last, the latest first. */
export function groupCountdowns<Item extends Countdown>(countdowns: readonly Item[], today: Day) {
  const sorted = countdowns
    .map(countdown => ({ countdown, days: daysLeft(countdown, today) }))
    .sort((a, b) => a.days - b.days)
  const within = (least: number, most: number) => sorted.filter(({ days }) => days >= least && days <= most)
  return {
    today: within(0, 0),
    soon: within(1, 30),
    later: within(31, Infinity),
    over: within(-Infinity, -1).reverse(),
  }
}

/** Days since it last was: this year or last year, for one that returns. */
export function daysPassed({ targetDate, isRepeat }: Countdown, today: Day) {
  const year = Number(today.slice(0, 4))
  const thisYear = targetDate && isRepeat ? inYear(targetDate, year) : targetDate
  const last = isRepeat && thisYear > today ? inYear(targetDate, year - 1) : thisYear
  return Math.max(0, daysBetween(last, today) || 0)
}

/** Whole years; none before the first has passed. */
export function yearsSince({ targetDate }: Countdown, today: Day) {
  const year = Number(today.slice(0, 4))
  const years = year - Number(targetDate.slice(0, 4)) - Number(inYear(targetDate, year) > today)
  return targetDate ? Math.max(0, years) : 0
}

/** Percent of the calendar year that is over. */
export function yearElapsed(now: Date) {
  const [start, end] = [0, 1].map(more => new Date(now.getFullYear() + more, 0).getTime()) as [number, number]
  return percentOf(now.getTime() - start, end - start)
}

/** What the list holds for those who aren't signed in. */
export const sampleCountdowns = (today: Day) =>
  [
    { title: '妈妈生日', targetDate: `${today.slice(0, 4)}-05-15`, type: 1, description: '记得提前订蛋糕' },
    { title: '结婚纪念日', targetDate: '2018-06-20', type: 2 },
    { title: '初恋纪念日', targetDate: '2016-10-01', type: 4 },
    { title: '入职纪念日', targetDate: '2020-03-15', type: 3, description: '加入现公司' },
  ].map((sample, i) => {
    const { color: backgroundColor } = countdownType(sample.type)
    return normalizeCountdown({ id: `prototype-countdown-${i + 1}`, isRepeat: true, backgroundColor, ...sample })
  })
