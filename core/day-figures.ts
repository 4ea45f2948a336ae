// What a user's records come to, day by day. Whoever shows figures of days counts by this, on the device and on the server.
import type { AccountEntry } from './account'
import type { DateTime, Day } from './date'
import { sumYuan } from './money'
import { taskStatus } from './task'
import { groupBy, lookUp } from './value'

/** Days without anything are left out. */
export type DayFigures = ReadonlyMap<Day, number>

/** What counting needs to know of each kind of record. */
export interface DayRecords {
  /** Of tasks that are shared somebody else may have ticked them. */
  tasks: readonly { status: number; completeTime: DateTime | null; isDoneByOther?: boolean }[]
  habits: readonly { checkInDates: readonly Day[] }[]
  goals: readonly { checkinRecords: readonly Day[] }[]
  diaries: readonly { diaryDate: Day | null; mood: number }[]
  memos: readonly { createTime: DateTime }[]
  entries: readonly Pick<AccountEntry, 'type' | 'amount' | 'category' | 'date'>[]
}

function countDays(days: readonly (Day | null)[]): DayFigures {
  const counts = new Map<Day, number>()
  for (const day of days) if (day) counts.set(day, (counts.get(day) ?? 0) + 1)
  return counts
}

/** The server says when a task was done. One that it hasn't heard of yet was ticked just now. */
const doneDays = (tasks: DayRecords['tasks'], today: Day) =>
  tasks
    .filter(({ status, isDoneByOther }) => status === taskStatus.done && !isDoneByOther)
    .map(({ completeTime }) => completeTime?.slice(0, 10) || today)
export const tasksDone = (tasks: DayRecords['tasks'], today: Day) => countDays(doneDays(tasks, today))

const keptDays = (habits: DayRecords['habits']) => habits.flatMap(({ checkInDates }) => checkInDates)
export const habitCheckIns = (habits: DayRecords['habits']) => countDays(keptDays(habits))

const goalDays = (goals: DayRecords['goals']) => goals.flatMap(({ checkinRecords }) => checkinRecords)
export const goalCheckIns = (goals: DayRecords['goals']) => countDays(goalDays(goals))

/** All that somebody did on a day, whatever it was. */
export const activities = ({ tasks, habits, goals, diaries, memos, entries }: DayRecords, today: Day) =>
  countDays([
    ...doneDays(tasks, today),
    ...keptDays(habits),
    ...goalDays(goals),
    ...diaries.map(({ diaryDate }) => diaryDate),
    ...memos.map(({ createTime }) => createTime.slice(0, 10)),
    ...entries.map(({ date }) => date),
  ])

/** What was earned or spent, in yuan. */
export function daySums(entries: DayRecords['entries'], type: AccountEntry['type']): DayFigures {
  const counted = entries.filter(entry => entry.type === type && entry.date)
  return new Map(
    groupBy(counted, ({ date }) => date).map(([day, group]) => [day, sumYuan(group.map(({ amount }) => amount))]),
  )
}

/** How good a mood is, from 1 to 5: the codes under which diaries keep them have no order. */
const moodLevels = { 1: 1, 7: 1, 8: 1, 10: 2, 9: 3, 2: 4, 3: 4, 4: 5, 5: 5, 6: 5 }
export const moodLevel = (mood: number) => lookUp(moodLevels, mood) ?? 4

/** Of a day with two entries, made on two devices, the first one counts. */
export const dayMoods = (diaries: DayRecords['diaries']): DayFigures =>
  new Map([...diaries].reverse().flatMap(({ diaryDate, mood }) => (diaryDate ? [[diaryDate, moodLevel(mood)]] : [])))
