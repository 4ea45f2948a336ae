// Signing in to the shop day by day.
import { addDays, type Day } from './date'

/** What somebody gets on the first, second … day in a row. After the last one it begins anew. */
export const signInPoints = [10, 10, 10, 15, 15, 15, 30]
export const pointsOn = (day: number) => signInPoints[(day - 1) % signInPoints.length]!

export interface SignInConfig {
  day: number
  point: number
}
export interface SignInSummary {
  continuousDay: number
  todaySignIn: boolean
  totalDay: number
}
export interface SignInRecord {
  day: number
  point: number
  experience: number
}

/** The last time that somebody signed in, and which day in a row that was. */
type Last = { date: Day; day: number } | undefined
/** It isn't broken as long as today can still be added. */
export const daysInRow = (last: Last, today: Day) => (last && last.date >= addDays(today, -1) ? last.day : 0)
