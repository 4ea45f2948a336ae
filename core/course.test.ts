/*
 * Pins the window from 07:50 as closed at both ends, and a lesson without a start as outside it.
 */
import { expect, test } from 'vitest'
import { normalizeCourse, startsWithin } from './course'

test.each([
  ['07:49', false],
  ['07:50', true],
  ['08:10', true],
  ['08:11', false],
  ['', false],
])('at 07:50 a lesson at %j begins within 20 minutes: %s', (startTime, expected) => {
  expect(startsWithin(20, normalizeCourse({ startTime }), '07:50')).toBe(expected)
})
