import type { Day } from './date'
import { fieldsOf, textOf, toNumber } from './value'

export const XP_PER_LEVEL = 100
export const MAX_DAILY_XP = 10
export const XP_GAIN_COMPLETE = 1
export const XP_LOSS_OVERDUE = 1

/** What a user has earned by getting things done. */
export interface Experience {
  level: number
  /** Points inside the level. */
  xp: number
  /** Gained on the day of `lastEarnDate`; a point that is lost again still counts. */
  dailyXpEarned: number
  /** 'Sun Dec 20 2026'. */
  lastEarnDate: string | null
  /** All gains and all losses so far. */
  totalCompleted: number
  totalOverdue: number
}

/** The figures of the profile: how many records of each sort there are. */
export interface UserStats {
  created: number
  completed: number
  pending: number
  schedule: number
  task: number
  repeat: number
  weekPlan: number
  monthPlan: number
  yearPlan: number
}
export const noStats: UserStats = {
  created: 0,
  completed: 0,
  pending: 0,
  schedule: 0,
  task: 0,
  repeat: 0,
  weekPlan: 0,
  monthPlan: 0,
  yearPlan: 0,
}

export function normalizeExperience(value?: unknown): Experience {
  const record = fieldsOf(value)
  return {
    level: toNumber(record.level) || 1,
    xp: toNumber(record.xp),
    dailyXpEarned: toNumber(record.dailyXpEarned),
    lastEarnDate: textOf(record.lastEarnDate) || null,
    totalCompleted: toNumber(record.totalCompleted),
    totalOverdue: toNumber(record.totalOverdue),
  }
}

/** The record as it stands today: each day has a count of its own. A day that is over doesn't come back elsewhere. */
export function onDay<E extends Experience>(experience: E, today: Day): E {
  const day = new Date(`${today}T00:00`)
  if (Date.parse(experience.lastEarnDate ?? '') >= day.getTime()) return experience
  return { ...experience, dailyXpEarned: 0, lastEarnDate: day.toDateString() }
}

/** The record with one more point; nothing when the day has brought all that it may. */
export function gainXp<E extends Experience>(experience: E, today: Day): E | undefined {
  const before = onDay(experience, today)
  if (before.dailyXpEarned >= MAX_DAILY_XP) return undefined
  const xp = before.xp + XP_GAIN_COMPLETE
  return {
    ...before,
    level: before.level + Math.floor(xp / XP_PER_LEVEL),
    xp: xp % XP_PER_LEVEL,
    dailyXpEarned: before.dailyXpEarned + XP_GAIN_COMPLETE,
    totalCompleted: before.totalCompleted + 1,
  }
}

/** The record with one point less; nothing when there is none to take. A level once reached stays. */
export function loseXp<E extends Experience>(experience: E): E | undefined {
  if (experience.xp <= 0) return undefined
  return { ...experience, xp: experience.xp - XP_LOSS_OVERDUE, totalOverdue: experience.totalOverdue + 1 }
}
