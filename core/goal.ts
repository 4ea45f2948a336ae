/*
 * Reads and writes goals and reckons with their check-ins. `normalizeGoal` fills a whole `Goal`
 * from a loose record and repeats count and target under three names, while `buildGoalPayload`
 * writes one name for each. `checkInOn` and `takeBackOn` move the count and the list of days
 * together and return them without touching the goal passed in. Status and progress are worked out
 * from count and target, the streak from the days alone. An edit goes through `withoutCheckIns`,
 * so that it doesn't write over what check-ins have changed.
 */
import { addDays, type DateTime, type Day, daysBetween, toDateString, toDateTimeString } from './date'
import { day, list, number, oneOf, text, whole } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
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

/**
 * The count isn't the length of `checkinRecords`: it can be set by itself, so a goal may stand at
 * 5 with two days listed. Don't work out one from the other.
 */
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

/**
 * `normalizeGoal` takes a colour from here when the record has none; a category that isn't listed
 * gets that of `other`.
 */
export const goalCategoryColors = {
  study: '#3B82F6',
  health: '#10B981',
  finance: '#F59E0B',
  skill: '#8B5CF6',
  other: '#6366F1',
} as const

export const goalColors = [
  '#10B981',
  '#3B82F6',
  '#8B5CF6',
  '#EC4899',
  '#F59E0B',
  '#EF4444',
  '#06B6D4',
  '#6366F1',
] as const

export const goalStatus = { active: 0, completed: 1 } as const

/** Follows count and target; without a target it stays as it was told. */
export const goalStatusOf = <Status extends number>(
  goal: Pick<Goal, 'targetValue' | 'currentValue'> & { status: Status },
) => {
  // With a target of 0 any count would be enough, and a goal without a target would be completed
  // from its first day.
  if (goal.targetValue <= 0) return goal.status
  return goal.currentValue < goal.targetValue ? goalStatus.active : goalStatus.completed
}

/**
 * Check-ins may go on past the target: 12 of 10 still give 100.
 */
export const goalProgress = (current: number, target: number) => Math.min(100, percentOf(current, target))

/**
 * `??` passes over null and undefined but keeps 0, so a target that was set to 0 isn't replaced by
 * one under another name.
 */
const targetOf = (goal: Draft<Goal>) => toNumber(goal.targetValue ?? goal.targetCount ?? goal.target)
/**
 * `checkInOn` and `takeBackOn` change `currentValue` alone. It has to come first here, or the old
 * number in `currentCount` or `current` would win after a check-in.
 */
const currentOf = (goal: Draft<Goal>) => toNumber(goal.currentValue ?? goal.currentCount ?? goal.current)

/**
 * Takes an array, or leaves any other form to `parseList`. Entries that come out as '' are
 * dropped, so they can't pass for days. Doubles and the order are left as they are.
 */
const daysOf = (value: unknown) => {
  const days = Array.isArray(value) ? value : parseList(value)
  return days.map(toDateString).filter(day => day !== '')
}

export const goalTexts = limitTexts('goal', {
  title: usualTexts.title,
  description: { name: '描述', longest: 1000 },
  unit: { name: '单位', longest: 20 },
})

export const goalFields = takes('goal', {
  title: limited(goalTexts.title).required,
  description: limited(goalTexts.description),
  targetValue: number.named('目标次数'),
  currentValue: number.named('完成次数'),
  checkinRecords: list(day.required, 10_000).named('打卡记录'),
  unit: limited(goalTexts.unit).or('次'),
  startDate: day.named('开始日期'),
  endDate: day.named('结束日期'),
  status: oneOf(goalStatus.active, goalStatus.completed).named('状态'),
  checkinType: whole.or(1),
  category: text(50).or('other').named('分类').chosen,
  color: text(20).named('颜色').chosen,
  icon: text(50).or('target').chosen,
  sortOrder: whole,
})

export function normalizeGoal(value?: unknown): Goal {
  const record = fieldsOf(value)
  // Read once and then written under all three names, so these agree in a normalized goal
  // whichever of them the record had.
  const target = targetOf(record)
  const current = currentOf(record)
  const category = textOf(record.category) || 'other'
  // The status is taken as recorded, not worked out from the count. A recorded `progress` also
  // goes before the computed one.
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
    checkinRecords: daysOf(record.checkinRecords),
    progress: toNumber(record.progress ?? goalProgress(current, target)),
    sortOrder: toNumber(record.sortOrder),
    createTime: toDateTimeString(record.createTime),
  })
}

export function buildGoalPayload(goal: Draft<Goal>) {
  // An empty title is left out instead of being sent as ''. A missing colour is sent as '', for
  // which `normalizeGoal` puts in the category's colour when it reads the goal. `progress` isn't
  // sent.
  return {
    ...idField(goal),
    ...(textOf(goal.title) && { title: textOf(goal.title).trim() }),
    description: textOf(goal.description),
    targetValue: targetOf(goal),
    currentValue: currentOf(goal),
    checkinRecords: daysOf(goal.checkinRecords),
    unit: textOf(goal.unit) || '次',
    startDate: toDateString(goal.startDate),
    endDate: toDateString(goal.endDate),
    status: toNumber(goal.status),
    checkinType: toNumber(goal.checkinType ?? 1, 1),
    category: textOf(goal.category) || 'other',
    color: textOf(goal.color),
    icon: textOf(goal.icon) || 'target',
    sortOrder: toNumber(goal.sortOrder),
  }
}

/**
 * Count and days go together: a day added is one more, a day removed one less, and doing either
 * twice changes nothing further. Sorting the days as text puts them in order of time, since they
 * are written year first.
 */
type Ticks = Pick<Goal, 'currentValue' | 'checkinRecords'>

/**
 * Compares text, so the day must be written just like those in the list, as in 2027-03-01.
 */
export const isCheckedIn = ({ checkinRecords }: Pick<Goal, 'checkinRecords'>, day: Day) => checkinRecords.includes(day)

/** One more, for a day that has none yet. A day without a network may come late. */
export const checkInOn = ({ currentValue, checkinRecords }: Ticks, day: Day): Ticks =>
  checkinRecords.includes(day)
    ? { currentValue, checkinRecords }
    : { currentValue: currentValue + 1, checkinRecords: [...checkinRecords, day].sort() }

/** As long as its day lasts, one that was made by mistake can be taken back. */
export const takeBackOn = ({ currentValue, checkinRecords }: Ticks, day: Day): Ticks =>
  checkinRecords.includes(day)
    ? { currentValue: Math.max(0, currentValue - 1), checkinRecords: checkinRecords.filter(each => each !== day) }
    : { currentValue, checkinRecords }

/** By the last check-in, not by one before it. */
export const isJustReached = ({ currentValue, targetValue }: Pick<Goal, 'currentValue' | 'targetValue'>) =>
  currentValue >= targetValue && currentValue - 1 < targetValue

/** Days in a row up to today; 0 as long as today has no check-in. */
export function checkInStreak(goal: Pick<Goal, 'checkinRecords'>, today: Day) {
  let days = 0
  // Walks back from today and stops at the first day that is missing. With 02-26, 02-28 and 03-01
  // checked on 03-01, it finds two days, misses 02-27 and returns 2.
  while (isCheckedIn(goal, addDays(today, -days))) days++
  return days
}

/**
 * An end that has passed gives a negative number, which `Math.max` lifts to 0; `|| 0` catches NaN,
 * which `Math.max` would pass on.
 */
export const remainingDays = ({ endDate }: Pick<Goal, 'endDate'>, today: Day) =>
  Math.max(0, daysBetween(today, endDate) || 0)

/**
 * All three names of the count must be listed: `currentOf` would take any that is left in an edit
 * as the count. The target isn't here, so it stays editable.
 */
const counted = ['currentValue', 'currentCount', 'current', 'progress', 'checkinRecords', 'status']
/** What an edit may write: the rest follows from check-ins, and other devices make them too. */
export const withoutCheckIns = <G extends Draft<Goal>>(goal: G) =>
  Object.fromEntries(Object.entries(goal).filter(([name]) => !counted.includes(name))) as G
