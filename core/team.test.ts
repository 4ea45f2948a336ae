/*
 * Checks how a member's time in a team is worded and how a team's tasks are counted per span, both
 * against one fixed day so that the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { normalizeTask } from './task'
import { joinedText, normalizeTeamMember, teamFigures } from './team'

const today = '2027-01-06' // a Wednesday

test.each([
  ['2027-01-06T23:00:00', '今天'],
  ['2027-01-05T01:00:00', '昨天'],
  ['2026-12-31T09:00:00', '6天前'],
  ['2026-12-30T09:00:00', '1周前'],
  ['2026-12-07T09:00:00', '1月前'],
  ['2026-01-06T09:00:00', '1年前'],
  ['', '未知'],
])('who came at %j: %s', (joinTime, text) => {
  expect(joinedText(normalizeTeamMember({ joinTime }), today)).toBe(text)
})

test('what a team has to do is counted by the day when it is due, else by that when it was written down', () => {
  // The week runs from 4 to 10 January and takes the first two. The last was created today but
  // counts for December, as its due date goes first.
  const tasks = [
    { priority: 2, status: 2, dueDate: '2027-01-10T09:00:00', createTime: '2026-11-01T09:00:00' },
    { priority: 1, createTime: '2027-01-04T00:00:00' },
    { priority: 2, dueDate: '2027-01-31T09:00:00' },
    { priority: 2, dueDate: '2026-12-31T09:00:00', createTime: today },
  ].map(normalizeTask)
  const figures = (['week', 'month', 'all'] as const).map(span => teamFigures(tasks, span, today))
  expect(figures.map(({ total, pending, percent }) => [total, pending, percent])).toEqual([
    [2, 1, 50],
    [3, 2, 33],
    [4, 3, 25],
  ])
  // Of the month's three tasks one has priority 1 and two have priority 2; priorities without
  // tasks are left out.
  expect(figures[1]!.priorities).toMatchObject([
    { value: 1, count: 1, percent: 33 },
    { value: 2, count: 2, percent: 67 },
  ])
  expect(teamFigures([], 'all', today)).toMatchObject({ total: 0, percent: 0, priorities: [] })
})
