/*
 * Checks the figures, words and positions that charts show, on inputs small enough to work out by
 * hand. It goes from named amounts over axes and trends to heat maps, trend lines and
 * correlations. Many inputs stand at an edge: nothing at all, a single value, values all alike, or
 * a figure exactly on a threshold. Days, today among them, are passed in as fixed text.
 */
import { describe, expect, test } from 'vitest'
import { chartEntries, compactNumber, drawnEntries, endOfBars, entryStats, gridTicks, largestFirst } from './chart'
import { heatFigures, heatLevel, monthlySums, monthStarts, weeksOf } from './chart-days'
import { correlationOf, correlationWords, scatterAxis, tickText, trendLine } from './chart-scatter'
import { axisValues, categoryText, totalText, trendOf, trendSince } from './chart-trend'
import { addDays } from './date'

const texts = (...points: number[]) => axisValues(points).map(({ text }) => text)

describe('named amounts', () => {
  test('keep their colours when they are sorted, and say what part of the whole they are', () => {
    const items = [2500, 800, 1500, 600, 400].map((value, i) => ({ category: `${i}`, value }))
    const entries = chartEntries(items)
    // The whole is 5800, so 2500 is 43.1 percent. Item 2 moves up to second place but keeps the
    // third colour, that of its place before sorting.
    expect(largestFirst(entries).map(({ label, percent, color }) => [label, percent, color])).toEqual([
      ['0', '43.1', '#1D4ED8'],
      ['2', '25.9', '#F59E0B'],
      ['1', '13.8', '#16A34A'],
      ['3', '10.3', '#EF4444'],
      ['4', '6.9', '#8B5CF6'],
    ])
    expect(entryStats(entries)).toEqual({ maxValue: 2500, minValue: 400, average: '1160.0' })
    // With a whole of 0 there is nothing to divide by: the percent is the number 0, not a text.
    expect(chartEntries([{ value: '' }, { name: 'a' }]).map(({ percent }) => percent)).toEqual([0, 0])
  })
  test('fill a chart with the largest, or in percent with the whole', () => {
    const entries = chartEntries([{ value: 5 }, { value: 3 }])
    expect([endOfBars(entries), endOfBars(entries, '%')]).toEqual([5, 100])
  })
  test('are drawn as far as there is room, the rest of a whole as one', () => {
    const entries = chartEntries(Array.from({ length: 300 }, () => ({ value: 1 })))
    expect(drawnEntries(entries, false)).toEqual(entries.slice(0, 100))
    // The first 100 stay and the other 200 become one entry: 200 of 300 is 66.7 percent. Exactly
    // 100 entries need no such rest.
    expect(drawnEntries(entries, true).at(-1)).toMatchObject({ label: '其余 200 项', value: 200, percent: '66.7' })
    expect(drawnEntries(entries.slice(0, 100), true)).toHaveLength(100)
  })
  test.each([
    [999.5, '1000'],
    [5800, '5.8k'],
    [12_345, '1.2万'],
  ])('%d is %s', (value, text) => expect(compactNumber(value)).toBe(text))
  // The last line is the largest value itself, even off the step, as 7 after 6.
  test.each([
    [2500, [0, 500, 1000, 1500, 2000, 2500]],
    [7, [0, 2, 4, 6, 7]],
    [0, [0]],
  ])('lines up to %d', (most, ticks) => expect(gridTicks(most)).toEqual(ticks))
})

test('an axis has five values that can be told apart', () => {
  expect(texts(0, 100)).toEqual(['0', '25', '50', '75', '100'])
  expect(texts(0, 3000)).toEqual(['0', '750', '1.5K', '2.3K', '3.0K'])
  expect(texts(0, 2)).toEqual(['0', '0.5', '1', '1.5', '2'])
  // Shortened, all five would read "10.0K", so they are written out: 10000, 10005 and so on to
  // 10020.
  expect(new Set(texts(10_000, 10_020)).size).toBe(5)
  expect(texts(5, 5)).toEqual(['5'])
})

// An odd middle point belongs to the second half: 10 against the mean of 20 and 30, which is 25,
// gives 150. Where the first half is empty or 0, the trend is 0.
test.each([
  [[10, 20, 30], 150, '60'],
  [[100, 50], -50, '150'],
  [[0, 0, 10, 10], 0, '20'],
  [[1_500_000], 0, '1.5M'],
])('the trend of %j', (points, trend, total) => expect([trendOf(points), totalText(points)]).toEqual([trend, total]))

test('whoever began lately did nothing less before, and a few days or a single one say nothing', () => {
  const categories = Array.from({ length: 90 }, (_, i) => addDays('2027-01-01', i))
  const trend = (own: number[]) => {
    // Zeros fill the days before `since`; counted in, they would make any beginner seem to rise.
    const points = [...categories.map(() => 0), ...own].slice(-90)
    return trendSince(points, { categories, since: categories.at(-own.length) })
  }
  const week = (figure: number) => [1, 2, 3, 4, 5, 6, 7].map(() => figure)
  // In the last case the halves differ by 3000, less than twice the largest day, 6000, so the
  // trend is 0. In the second they differ by 210, which is more than 2 × 60.
  expect(
    [
      [...week(30), ...week(30)],
      [...week(30), ...week(60)],
      [30, 300],
      [...week(30), 3000, ...week(30)],
    ].map(trend),
  ).toEqual([0, 100, 0, 0])
})

test('what is no day stays as it is', () =>
  expect(['2027-01-31', '周一', '1月', '01-14'].map(categoryText)).toEqual(['01/31', '周一', '1月', '01-14']))

test('a heat map says how busy the days were, and how many in a row', () => {
  const counts = { '2024-03-01': 4, '2024-03-02': 2, '2024-03-04': 8 }
  // A count of 8 out of 8 would reach level 5 and is held at 4.
  expect([1, 2, 4, 8, 0].map(count => heatLevel(count, 8))).toEqual([1, 2, 3, 4, 0])
  const best = { day: '2024-03-04', count: 8 }
  expect(heatFigures(counts, '2024-03-04')).toEqual({ activeDays: 3, currentStreak: 1, longestStreak: 2, best })
  expect(heatFigures(counts, '2024-03-05').currentStreak).toBe(0)
  expect(heatFigures({}, '2024-03-05')).toEqual({ activeDays: 0, currentStreak: 0, longestStreak: 0, best: undefined })
  const months = Array.from({ length: 8 }, (_, i) => [`2024-0${i + 1}-01`, i])
  // January's sum is 0, so it drops out; of the seven months left, the newest six remain.
  expect(monthlySums(Object.fromEntries(months)).map(({ sum }) => sum)).toEqual([2, 3, 4, 5, 6, 7])
})

test('its columns are whole weeks of the user, and no two months are written over one another', () => {
  const weeks = weeksOf('2027-01-01', '2027-03-01', 1)
  expect([weeks[0]![0], weeks.at(-1)!.at(-1)]).toEqual(['2026-12-28', '2027-03-07'])
  expect(weeksOf('2027-01-01', '2027-01-03', 0).map(([first]) => first)).toEqual(['2026-12-27', '2027-01-03'])
  // A week belongs to the month of its last day, so the one from 2026-12-28 is January's. March
  // has a single week here, and fewer than four get no name.
  expect(monthStarts(weeks).map(({ month, week }) => [month, week])).toEqual([
    ['2027-01', 0],
    ['2027-02', 5],
  ])
})

test('a line lies through the dots, and within them', () => {
  const points = (...ys: number[]) => ys.map((y, x) => ({ x, y }))
  expect(trendLine(points(2, 4, 6))).toMatchObject({ from: { x: 0, y: 2 }, to: { x: 2, y: 6 } })
  // The line is y = 7 - 3x, which gives -2 at x = 3; it is held at the lowest point, 0.
  expect(trendLine(points(10, 0, 0, 0))).toMatchObject({ slope: -3, from: { y: 7 }, to: { x: 3, y: 0 } })
  expect(
    trendLine([
      { x: 1, y: 1 },
      { x: 1, y: 5 },
    ]),
  ).toBeUndefined()
  // Three points lie on a perfect line, but fewer than ten give no correlation.
  expect(correlationOf(points(1, 2, 3))).toBeNull()
  expect(correlationOf(points(9, 8, 7, 6, 5, 4, 3, 2, 1, 0))).toBeCloseTo(-1)
  expect(scatterAxis([3, 3]).ticks).toEqual([3])
  expect([3, 2.5, 0.333, 1500, 1500.5].map(tickText)).toEqual(['3', '2.5', '0.3', '1500', '1.5k'])
})

// The bounds 0.7 and 0.2 belong to the stronger word, and 0 counts as positive, with a plus sign.
test.each([
  [0.7, '强正相关', '相关系数: +0.700'],
  [-0.45, '中等负相关', '相关系数: -0.450'],
  [0.2, '弱正相关', '相关系数: +0.200'],
  [0, '极弱正相关', '相关系数: +0.000'],
])('a correlation of %d', (r, text, badge) => expect(correlationWords(r)).toMatchObject({ text, badge }))
