import { type Day, daysUntilNext, toDateString } from './date'
import { limitTexts, usualTexts } from './limits'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, textOf, toNumber } from './value'

export interface Countdown {
  id: Id
  title: string
  targetDate: Day
  /** 1 生日, 2 结婚纪念日, 3 纪念日, 4 恋爱纪念日, 5 其他 */
  type: number
  /** Returns every year; one flag under two names. */
  isRepeat: boolean
  isRepeating: boolean
  description: string
  icon: string
  backgroundColor: string
  gradient: string
  sortOrder: number
  /** As of the moment when the record came; screens count anew. */
  remainingDays: number
}

const defaultColor = '#667eea'

/** From the colour to the same colour at 80 % opacity. */
export const buildGradient = (color = defaultColor) => `linear-gradient(135deg, ${color} 0%, ${color}CC 100%)`

export const colorFromGradient = (gradient: unknown) => textOf(gradient).match(/#[0-9a-f]{3,8}/i)?.[0] ?? defaultColor

export const countdownTexts = limitTexts('countdown', {
  title: usualTexts.title,
  description: { name: '描述', longest: 1000 },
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
    type: toNumber(record.type ?? 1, 1),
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
    type: toNumber(countdown.type ?? 1, 1),
    isRepeat: Boolean(countdown.isRepeat ?? countdown.isRepeating),
    description: textOf(countdown.description),
    icon: textOf(countdown.icon) || 'calendar',
    backgroundColor: textOf(countdown.backgroundColor) || colorFromGradient(countdown.gradient),
    sortOrder: toNumber(countdown.sortOrder),
  }
}
