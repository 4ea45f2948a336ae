// What somebody did from one day to another, whatever it was: for reports and for what follows from habits.
import { normalizeAccountEntry } from '#core/account'
import { addDays, type Day } from '#core/date'
import type { ReportRecords } from '#core/report'
import { taskStatus } from '#core/task'
import { sql } from './database'
import { entries } from './modules/account'
import { diaries } from './modules/diary'
import { sessions } from './modules/focus'
import { goals } from './modules/goal'
import { checkIns } from './modules/habit'
import { memos } from './modules/memo'
import { tasks } from './modules/task'
import type { Owner } from './owner'
import type { Call } from './routes'
import { Turns } from './turns'

interface Days {
  from: Day
  to: Day
}
type List = keyof ReportRecords
type Readers = { [L in List]: (user: Owner, days: Days) => Iterable<ReportRecords[L][number]> }

/** Of each record only what is counted. */
const readers: Readers = {
  *tasks(user, { from, to }) {
    const isDone = sql`status = ${taskStatus.done} AND completeTime >= ${from} AND completeTime < ${addDays(to, 1)}`
    for (const { status, completeTime } of tasks.each(user, isDone)) yield { status, completeTime }
  },
  *habits(user, { from, to }) {
    for (const { day } of checkIns.each(user, sql`day BETWEEN ${from} AND ${to}`)) yield { checkInDates: [day] }
  },
  *goals(user, { from, to }) {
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
      const { type, amount, category, date } = normalizeAccountEntry(entry)
      yield { type, amount, category, date }
    }
  },
  *sessions(user, { from, to }) {
    for (const session of sessions.each(user, sql`startTime >= ${from} AND startTime < ${addDays(to, 1)}`)) {
      const { status, mode, actualDuration, taskId, taskTitle, startTime } = session
      yield { status, mode, actualDuration, taskId: taskId ?? '', taskTitle, startTime }
    }
  },
}

/** One at a time holds so many records, until they are counted. */
const counting = new Turns()

/** Reads all that there was in these days, in steps, and answers what `count` makes of it. */
export const countDays = <T>(
  { user, steps }: Pick<Call<object, object, false>, 'user' | 'steps'>,
  days: Days,
  count: (records: ReportRecords) => T,
) =>
  counting.take(user.id, async () => {
    const found = { tasks: [], habits: [], goals: [], diaries: [], memos: [], entries: [], sessions: [] }
    function* read() {
      for (const [list, each] of Object.entries(readers))
        for (const record of each(user, days)) yield () => found[list as List].push(record as never)
    }
    await steps(read())
    return count(found)
  })
