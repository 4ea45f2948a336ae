/*
 * Checks the lunar table in two ways: day by day against the lunar-typescript library for month
 * and day numbers, then by chosen dates for the names and texts, among them leap months, year ends
 * and days outside the table.
 */
import { Solar } from 'lunar-typescript'
import { expect, test } from 'vitest'
import { addDays } from './date'
import { isLunarKnown, lunarText, toLunarDate } from './lunar'

test('every day until 2100 is the one that an almanac has', () => {
  for (let day = '2023-01-22'; isLunarKnown(day); day = addDays(day, 1)) {
    const [year = 0, month = 0, date = 0] = day.split('-').map(Number)
    const known = Solar.fromYmd(year, month, date).getLunar()
    const lunar = toLunarDate(day)
    // The library counts a leap month as negative, 闰二月 as -2, while toLunarDate keeps 2 and a
    // flag, so both are brought to one form. The day is passed as the message to name the date
    // that fails.
    expect([lunar.isLeapMonth ? -lunar.month : lunar.month, lunar.day], day).toEqual([known.getMonth(), known.getDay()])
  }
})

test.each([
  ['1900-01-30', '己亥猪年', '正月初一', '正月初一'], // before the table
  ['2023-01-21', '壬寅虎年', '腊月三十', '三十'],
  ['2023-01-22', '癸卯兔年', '正月初一', '正月初一'],
  ['2023-03-22', '癸卯兔年', '闰二月初一', '闰二月初一'],
  ['2023-03-24', '癸卯兔年', '闰二月初三', '初三'],
  ['2023-04-20', '癸卯兔年', '三月初一', '三月初一'],
  ['2024-02-09', '癸卯兔年', '腊月三十', '三十'],
  ['2025-08-01', '乙巳蛇年', '闰六月初八', '初八'],
  ['2027-10-29', '丁未羊年', '十月初一', '十月初一'],
  ['2028-01-25', '丁未羊年', '腊月二十九', '二十九'],
  ['2034-01-01', '癸丑牛年', '闰冬月十一', '十一'],
  ['2101-01-29', '庚申猴年', '正月初一', '正月初一'], // after it
])('%s is in %s %s, %s in a cell', (day, yearName, text, shortText) => {
  const date = toLunarDate(day)
  expect([date.yearName, lunarText(date), date.shortText]).toEqual([yearName, text, shortText])
})
