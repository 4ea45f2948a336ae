/*
 * Checks check-ins, streaks and remaining days against one fixed `today`, so the results don't
 * depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { checkInOn, checkInStreak, remainingDays } from './goal'

const today = '2027-03-01'

// In the second row 02-27 is missing, which ends the streak at 2. In the third today is missing,
// so the two days before it count for nothing.
test.each([
  [['2027-02-27', '2027-02-28', '2027-03-01'], 3],
  [['2027-02-26', '2027-02-28', '2027-03-01'], 2],
  [['2027-02-27', '2027-02-28'], 0],
  [[], 0],
])('check-ins on %j are a streak of %i', (checkinRecords, days) =>
  expect(checkInStreak({ checkinRecords }, today)).toBe(days),
)

test('a day counts once, and one that comes late takes its place', () => {
  const ticked = checkInOn({ currentValue: 5, checkinRecords: ['2027-02-27', today] }, '2027-02-28')
  expect(ticked).toEqual({ currentValue: 6, checkinRecords: ['2027-02-27', '2027-02-28', today] })
  // The same day again changes neither count nor list.
  expect(checkInOn(ticked, today)).toEqual(ticked)
})

test.each([
  ['2027-03-02', 1],
  [today, 0],
  ['2027-02-01', 0],
  ['', 0],
])('until "%s" there remain %i days', (endDate, days) => expect(remainingDays({ endDate }, today)).toBe(days))
