/*
 * Checks moving by months, the calendar grid, and the names of days and months in both languages.
 * The grid tests rely on the default Chinese names, so the language test has to put the shared
 * setting back.
 */
import { expect, test } from 'vitest'
import {
  addMonths,
  dateLanguage,
  longDayTitle,
  monthGrid,
  monthTitle,
  paddedDate,
  paddedDay,
  paddedMonth,
  weekdayName,
  weekdaysFrom,
  weekdayTitle,
} from './month'
import { notificationTime } from './notification'

// Moving 2027-03-31 back by one finds 28 as the last day of February and takes the smaller of 31
// and 28. The result is cut to the length of the input, so a month stays a month.
test.each([
  ['2027-01', -1, '2026-12'],
  ['2026-12', 1, '2027-01'],
  ['2027-03-31', -1, '2027-02-28'],
  ['2028-03-31', -1, '2028-02-29'],
  ['2027-01-15', 14, '2028-03-15'],
  ['', 1, ''],
])('%s and %i months: %s', (date, count, expected) => expect(addMonths(date, count)).toBe(expected))

// September 2024 begins on a Sunday: from Monday on, 6 blanks and 30 days make 36, which fills up
// to 42 cells.
test.each([
  // month, week from, neighbours, cells, first, last
  ['2024-09', 1, false, 42, undefined, undefined],
  ['2021-02', 1, false, 28, '2021-02-01', '2021-02-28'],
  ['2027-02', 0, false, 35, undefined, undefined],
  ['2027-02', 0, true, 42, '2027-01-31', '2027-03-13'],
  ['2026-12', 1, true, 42, '2026-11-30', '2027-01-10'],
] as const)('%s from weekday %i, neighbours %s', (month, weekStart, withNeighbours, cells, first, last) => {
  const grid = monthGrid(month, weekStart, withNeighbours)
  expect([grid.length, grid[0]?.day, grid.at(-1)?.day]).toEqual([cells, first, last])
  const days = grid.filter(cell => cell && !cell.isOutside).map(cell => cell?.number)
  expect(days).toEqual(days.map((_, i) => i + 1))
  // The column of the first is worked out a second way, by its weekday's name. A date without a
  // time is read as UTC, hence `getUTCDay`.
  expect(grid.findIndex(cell => cell?.day === `${month}-01`)).toBe(
    weekdaysFrom(weekStart).indexOf([...'日一二三四五六'][new Date(`${month}-01`).getUTCDay()]!),
  )
})

test.each([
  [
    'zh-CN',
    '2027年1月',
    '2027年1月3日',
    '2027年01月',
    '2027年01月03日',
    '01月03日',
    '周日',
    '星期日',
    '一',
    '周五 09:00',
  ],
  ['en-US', 'Jan 2027', 'Jan 3, 2027', 'Jan 2027', 'Jan 3, 2027', 'Jan 3', 'Sun', 'Sun', 'Mo', 'Fri 09:00'],
])('in %s a month is called "%s"', (language, ...names) => {
  const { read } = dateLanguage
  dateLanguage.read = () => language
  // The names are made while the replaced `read` is in place, because each call asks for the
  // language anew.
  const named = [
    monthTitle('2027-01'),
    longDayTitle('2027-01-03'),
    paddedMonth('2027-01'),
    paddedDay('2027-01-03'),
    paddedDate('2027-01-03'),
    weekdayTitle('2027-01-03'),
    weekdayName('2027-01-03'),
    weekdaysFrom(1)[0],
    notificationTime('2027-01-01T09:00:00', new Date('2027-01-03T12:00')),
  ]
  // Put back before the comparison, so that a failing one doesn't leave the other language behind.
  dateLanguage.read = read
  expect(named).toEqual(names)
})
