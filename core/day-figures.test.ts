/*
 * One small set of records goes through the counting functions, so that the figures of single
 * kinds can be compared with the total `activities` makes of all of them. The second test covers
 * mood levels.
 */
import { expect, test } from 'vitest'
import { activities, dayMoods, daySums, habitCheckIns, tasksDone } from './day-figures'

const today = '2027-01-10'
const tasks = [
  { status: 2, completeTime: '2027-01-09T23:59:00' },
  { status: 2, completeTime: '' }, // ticked in a tunnel
  { status: 0, completeTime: '2027-01-09T08:00:00' }, // taken up again
]
const habits = [{ checkInDates: ['2027-01-09', today] }, { checkInDates: [today] }]
const entry = { type: 'expense' as const, amount: 0.1, category: '', date: today }
const entries = [entry, { ...entry, amount: 0.2 }, { ...entry, type: 'income' as const }, { ...entry, date: '' }]

test('records are counted by their days, money to the fen', () => {
  expect([...tasksDone(tasks, today)]).toEqual([
    ['2027-01-09', 1],
    [today, 1],
  ])
  expect(habitCheckIns(habits).get(today)).toBe(2)
  // Plain addition of 0.1 and 0.2 gives 0.30000000000000004, which `toEqual` would refuse.
  expect([...daySums(entries, 'expense')]).toEqual([[today, 0.3]])
  const memos = [{ createTime: `${today}T10:00:00` }]
  const goals = [{ checkinRecords: [today] }]
  const diaries = [{ diaryDate: today, mood: 1 }]
  // Today has 1 task, 2 habit check-ins, 1 goal, 1 diary, 1 memo and 3 entries, the income among
  // them: 9. The entry without a date is dropped.
  expect([...activities({ tasks, habits, goals, diaries, memos, entries }, today)]).toEqual([
    ['2027-01-09', 2],
    [today, 9],
  ])
})

test('moods are put into their order; of a day with two entries the first one counts', () => {
  // The second entry falls on the first one's day: code 10 gives level 2 and must win over code 1,
  // which gives 1.
  const moods = [10, 1, 9, 6].map((mood, i) => ({ diaryDate: i === 1 ? '2027-01-01' : `2027-01-0${i + 1}`, mood }))
  expect(Object.fromEntries(dayMoods(moods))).toEqual({ '2027-01-01': 2, '2027-01-03': 3, '2027-01-04': 5 })
})
