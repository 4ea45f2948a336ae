// What somebody did from one day to another, whatever it was: for reports and for what follows from habits. It is read by a
// `survey`.
import { normalizeAccountEntry } from '#core/account'
import { addDays, type Day } from '#core/date'
import type { ReportRecords } from '#core/report'
import { sql } from './database'
import { entries } from './modules/account'
import { diaries } from './modules/diary'
import { sessions } from './modules/focus'
import { goals } from './modules/goal'
import { checkIns } from './modules/habit'
import { memos } from './modules/memo'
import { isDoneByHimself, tasks } from './modules/task'
import type { Owner } from './owner'

/**
 * Both days count. Records that bear a time of day are asked for up to, but without, the day after
 * `to`: with `to` at 2027-02-03, one made late on the 3rd still lies below 2027-02-04.
 */
export interface Days {
  from: Day
  to: Day
}
type List = keyof ReportRecords
/**
 * A list added to `ReportRecords` won't compile until it has a reader here that yields its fields.
 */
type Readers = { [L in List]: (user: Owner, days: Days) => Iterable<ReportRecords[L][number]> }

/** Of each record only what is counted. */
const readers: Readers = {
  *tasks(user, { from, to }) {
    const isDone = sql`${isDoneByHimself} AND completeTime >= ${from} AND completeTime < ${addDays(to, 1)}`
    for (const { status, completeTime } of tasks.each(user, isDone)) yield { status, completeTime }
  },
  *habits(user, { from, to }) {
    // Each check-in becomes a record with a single day: three for one habit give three records, so
    // their number isn't that of the habits.
    for (const { day } of checkIns.each(user, sql`day BETWEEN ${from} AND ${to}`)) yield { checkInDates: [day] }
  },
  *goals(user, { from, to }) {
    // The days lie within the goal, so goals are read without a condition and filtered here; one
    // without a check-in in the span still yields an empty list.
    for (const { checkinRecords } of goals.each(user))
      yield { checkinRecords: checkinRecords.filter(day => day >= from && day <= to) }
  },
  *diaries(user, { from, to }) {
    for (const { diaryDate, mood } of diaries.each(user, sql`diaryDate BETWEEN ${from} AND ${to}`))
      yield { diaryDate, mood }
  },
  *memos(user, { from, to }) {
    for (const { createTime } of memos.each(user, sql`createTime >= ${from} AND createTime < ${addDays(to, 1)}`))
      yield { createTime }
  },
  *entries(user, { from, to }) {
    for (const entry of entries.each(user, sql`accountDate BETWEEN ${from} AND ${to}`)) {
      // The span is matched against the stored `accountDate`, while what goes on is the `date` of
      // the normalized entry.
      const { type, amount, category, date } = normalizeAccountEntry(entry)
      yield { type, amount, category, date }
    }
  },
  *sessions(user, { from, to }) {
    for (const session of sessions.each(user, sql`startTime >= ${from} AND startTime < ${addDays(to, 1)}`)) {
      const { status, mode, actualDuration, taskId, taskTitle, startTime } = session
      // A session without a task gets an empty id instead of null.
      yield { status, mode, actualDuration, taskId: taskId ?? '', taskTitle, startTime }
    }
  },
}

/** All that there was in these days. */
export const recordsIn = (user: Owner, days: Days) =>
  Object.fromEntries(
    Object.entries(readers).map(([list, each]) => [list, [...each(user, days)]]),
  ) as unknown as ReportRecords
