/*
 * Checks week numbers and spans for days inside and outside a semester.
 */
import { expect, test } from 'vitest'
import { normalizeSemester, semesterSpan, weekTitle } from './semester'

// 2 September 2026 is a Wednesday: its week began on 31 August, so the next Monday opens week 2.
test.each([
  ['2026-09-02', '2027-01-15', '2026-09-02', '第 1 周', '9/2 ~ 1/15'],
  ['2026-09-02', '2027-01-15', '2026-09-07', '第 2 周', '9/2 ~ 1/15'], // a Monday
  ['2026-09-02', '2027-01-15', '2027-01-16', '本周', '9/2 ~ 1/15'],
  ['2026-09-02', '', '2026-09-01', '本周', '9/2 ~ 未设置'],
])('from %s to %j, %s lies in %s', (startDate, endDate, today, week, span) => {
  const semester = normalizeSemester({ startDate, endDate })
  expect([weekTitle(semester, today), semesterSpan(semester)]).toEqual([week, span])
})
