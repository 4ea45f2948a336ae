/*
 * Checks how assignments are worded, sorted into tabs, counted and grouped, against one fixed
 * moment. The wording gets only the day of that moment, while the tabs get its time as well, so
 * the two can differ for the same assignment.
 */
import { expect, test } from 'vitest'
import {
  assignmentStats,
  assignmentsByCourse,
  assignmentsDue,
  assignmentsUnder,
  dueDateOf,
  dueInWords,
  normalizeAssignment,
} from './assignment'

const now = '2027-01-10T10:00:00'
const assignment = (dueDate: string | null, more = {}) => normalizeAssignment({ title: dueDate, dueDate, ...more })

// Due at 08:00 with now at 10:00 still reads as today but is already overdue. The window of seven
// days includes its last second, 2027-01-17T10:00:00, and one second later the assignment is
// merely pending.
test.each([
  ['2027-01-10 08:00:00', {}, '今天截止', 'pending overdue'],
  ['2027-01-09T23:59:59', {}, '昨天截止', 'pending overdue'],
  ['2027-01-07T12:00:00', {}, '逾期 3 天', 'pending overdue'],
  ['2027-01-07T12:00:00', { status: 2 }, '3天前截止', 'completed'],
  ['2027-01-10T10:00:00', { status: 1 }, '今天截止', 'pending upcoming'],
  ['2027-01-17T10:00:00', {}, '还剩 7 天', 'pending upcoming'],
  ['2027-01-17T10:00:01', {}, '还剩 7 天', 'pending'],
  [null, {}, '未设置截止日期', 'pending'],
])('an assignment due %s %j reads "%s" and is %s', (dueDate, more, words, filters) => {
  const one = assignment(dueDate, more)
  expect(dueInWords(one, now.slice(0, 10))).toBe(words)
  const tabs = (['pending', 'upcoming', 'overdue', 'completed'] as const).filter(
    tab => assignmentsUnder(tab, [one], now).length,
  )
  expect(tabs.join(' ')).toBe(filters)
})

test('the most urgent stands first; all are counted, and found by their course', () => {
  const all = [
    assignment('2027-01-12T10:00:00', { courseId: 5 }),
    assignment('2027-01-01T10:00:00'),
    assignment(null, { courseId: 5, status: 2 }),
  ]
  // Each title repeats its due date, so characters 8 to 10 give the day.
  expect(assignmentsDue(all).map(({ title }) => title?.slice(8, 10))).toEqual(['01', '12'])
  // One of three is done, which makes 33 percent.
  expect(assignmentStats(all, now)).toEqual({ total: 3, completed: 1, pending: 2, overdue: 1, completionRate: 33 })
  expect(assignmentsByCourse(all)).toEqual({ 5: [all[0], all[2]], 0: [all[1]] })
})

test('a day without a time lasts to its end', () => {
  expect(['', '14:30'].map(time => dueDateOf('2027-03-10', time))).toEqual([
    '2027-03-10T23:59:59',
    '2027-03-10T14:30:00',
  ])
  expect(dueDateOf('', '14:30')).toBe('')
})
