/*
 * Checks the counting of days and years against fixed dates, and that gradients and kinds are
 * found again from what a record keeps. Each record goes through normalizeCountdown first, and the
 * day to count from is handed in, so no expected number depends on the clock.
 */
import { expect, test } from 'vitest'
import {
  countdownGradient,
  countdownGradients,
  countdownType,
  daysPassed,
  groupCountdowns,
  normalizeCountdown,
  yearElapsed,
  yearsSince,
} from './countdown'

const today = '2027-01-20'
const day = (targetDate: string, isRepeat = true) =>
  normalizeCountdown({ title: `${targetDate}${isRepeat ? '' : ' once'}`, targetDate, isRepeat })

test('the nearest comes first, and what is over for good stands last, the latest first', () => {
  const days = ['2020-02-29', '2024-01-20', '2030-02-19', '2019-02-20', '1999-01-19'].map(date => day(date))
  const once = ['2026-12-31', '2025-05-01', '2027-01-20', '2028-01-01'].map(date => day(date, false))
  const groups = groupCountdowns([...days, ...once], today)
  const shown = Object.entries(groups).map(([name, rows]) => [
    name,
    ...rows.map(row => `${row.countdown.title}: ${row.days}`),
  ])
  // In 2027 the 29th of February falls on the 28th, hence 39 days. The two zeros keep the order
  // they were passed in, because sorting is stable.
  expect(shown).toEqual([
    ['today', '2024-01-20: 0', '2027-01-20 once: 0'],
    ['soon', '2030-02-19: 30'],
    ['later', '2019-02-20: 31', '2020-02-29: 39', '2028-01-01 once: 346', '1999-01-19: 364'],
    ['over', '2026-12-31 once: -20', '2025-05-01 once: -629'],
  ])
})

// 2018-01-21 returns only tomorrow, so counting starts at 2026-01-21. A single day still 12 days
// ahead gives 0, not -12.
test.each([
  ['2018-01-20', true, today, 0],
  ['2018-01-21', true, today, 364],
  ['2030-01-10', true, today, 10],
  ['2020-02-29', true, '2027-03-01', 1],
  ['2027-01-01', false, today, 19],
  ['2027-02-01', false, today, 0],
  ['', true, today, 0],
])('since %s (every year: %s) there passed until %s days: %i', (date, isRepeat, until, days) =>
  expect(daysPassed(day(date, isRepeat), until)).toBe(days),
)

test.each([
  ['1960-12-20', '2027-01-01', 66],
  ['1960-12-20', '2027-12-20', 67],
  ['2026-12-12', '2027-01-01', 0],
  ['2020-02-29', '2027-02-27', 6],
  ['2020-02-29', '2027-02-28', 7],
  ['2030-01-01', '2027-01-01', 0],
  ['', '2027-01-01', 0],
])('from %s to %s are %i whole years', (date, until, years) => expect(yearsSince(day(date), until)).toBe(years))

// Months count from 0, so 6 is July: 181 of 365 days are 49.6 percent.
test('half of a year is over in July', () => expect(yearElapsed(new Date(2027, 6, 1))).toBe(50))

test('a gradient is known again by its first colour, and a kind by its number or name', () => {
  const read = (gradient: string) => countdownGradient(normalizeCountdown({ gradient }))
  expect(countdownGradients.map(read)).toEqual(countdownGradients)
  expect(read('#f97316')).toBe('linear-gradient(135deg, #f97316 0%, #f97316CC 100%)')
  // No kind has the number 9, so the last one stands in.
  const labels = [2, 'love', 9].map(type => countdownType(normalizeCountdown({ type }).type).label)
  expect(labels).toEqual(['结婚纪念日', '恋爱纪念日', '其他'])
})
