import { type DateTime, type Day, toDateString, toDateTimeString } from './date'
import { limitTexts, usualTexts } from './limits'
import {
  cleaned,
  type Draft,
  fieldsOf,
  type Id,
  idField,
  idOf,
  lookUp,
  parseList,
  percentOf,
  textOf,
  toNumber,
} from './value'

export interface Goal {
  id: Id
  title: string
  description: string
  /** The number of check-ins to reach, under three names. */
  targetValue: number
  targetCount: number
  target: number
  /** The check-ins so far, under three names. */
  currentValue: number
  currentCount: number
  current: number
  unit: string
  startDate: Day
  endDate: Day
  /** 0 active, 1 completed */
  status: number
  checkinType: number
  category: string
  color: string
  icon: string
  /** The days with a check-in. */
  checkinRecords: Day[]
  /** Percent, 0 to 100. */
  progress: number
  sortOrder: number
  createTime: DateTime
}

export const goalCategoryColors = {
  study: '#3B82F6',
  health: '#10B981',
  finance: '#F59E0B',
  skill: '#8B5CF6',
  other: '#6366F1',
} as const

export const goalProgress = (current: number, target: number) => Math.min(100, percentOf(current, target))

const targetOf = (goal: Draft<Goal>) => toNumber(goal.targetValue ?? goal.targetCount ?? goal.target)
const currentOf = (goal: Draft<Goal>) => toNumber(goal.currentValue ?? goal.currentCount ?? goal.current)

export const goalTexts = limitTexts('goal', { title: usualTexts.title, description: { name: '描述', longest: 1000 } })

export function normalizeGoal(value?: unknown): Goal {
  const record = fieldsOf(value)
  const target = targetOf(record)
  const current = currentOf(record)
  const category = textOf(record.category) || 'other'
  const checkins = Array.isArray(record.checkinRecords) ? record.checkinRecords : parseList(record.checkinRecords)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    description: textOf(record.description),
    targetValue: target,
    targetCount: target,
    target,
    currentValue: current,
    currentCount: current,
    current,
    unit: textOf(record.unit) || '次',
    startDate: toDateString(record.startDate),
    endDate: toDateString(record.endDate),
    status: toNumber(record.status),
    checkinType: toNumber(record.checkinType ?? 1, 1),
    category,
    color: textOf(record.color) || (lookUp(goalCategoryColors, category) ?? goalCategoryColors.other),
    icon: textOf(record.icon) || 'target',
    checkinRecords: checkins.map(toDateString).filter(day => day !== ''),
    progress: toNumber(record.progress ?? goalProgress(current, target)),
    sortOrder: toNumber(record.sortOrder),
    createTime: toDateTimeString(record.createTime),
  })
}

/** Colour, check-in days and progress are the server's and don't travel. */
export function buildGoalPayload(goal: Draft<Goal>) {
  return {
    ...idField(goal),
    ...(textOf(goal.title) && { title: textOf(goal.title).trim() }),
    description: textOf(goal.description),
    targetValue: targetOf(goal),
    currentValue: currentOf(goal),
    unit: textOf(goal.unit) || '次',
    startDate: toDateString(goal.startDate),
    endDate: toDateString(goal.endDate),
    status: toNumber(goal.status),
    checkinType: toNumber(goal.checkinType ?? 1, 1),
    category: textOf(goal.category) || 'other',
    icon: textOf(goal.icon) || 'target',
    sortOrder: toNumber(goal.sortOrder),
  }
}
