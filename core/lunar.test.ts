import { expect, test } from 'vitest'
import { addDays } from './date'
import { isLunarKnown, lunarText, toLunarDate } from './lunar'

test('every day that the table knows is the one that the runtime knows', () => {
  const calendar = new Intl.DateTimeFormat('zh-u-ca-chinese', { timeZone: 'UTC', month: 'long', day: 'numeric' })
  for (let day = '2023-01-22'; isLunarKnown(day); day = addDays(day, 1)) {
    if (day >= '2027-02-06' && day < '2027-03-08') continue // new moon four minutes before midnight: it is a day late
    const known = calendar.format(new Date(day)).replace('十一月', '冬月')
    const { isLeapMonth, monthName, day: number } = toLunarDate(day)
    expect(`${isLeapMonth ? '闰' : ''}${monthName}${number}`, day).toBe(known.replace('日', ''))
  }
})

test.each([
  ['2023-01-21', '壬寅虎年', '正月初一', '正月初一'], // before the table
  ['2023-01-22', '癸卯兔年', '正月初一', '正月初一'],
  ['2023-03-22', '癸卯兔年', '闰二月初一', '闰二月初一'],
  ['2023-03-24', '癸卯兔年', '闰二月初三', '初三'],
  ['2023-04-20', '癸卯兔年', '三月初一', '三月初一'],
  ['2024-02-09', '癸卯兔年', '腊月三十', '三十'],
  ['2025-08-01', '乙巳蛇年', '闰六月初八', '初八'],
  ['2027-10-29', '丁未羊年', '十月初一', '十月初一'],
  ['2028-01-25', '丁未羊年', '腊月二十九', '二十九'],
  ['2028-02-01', '戊申猴年', '正月初一', '正月初一'], // after it
  ['2029-03-01', '己酉鸡年', '正月初一', '正月初一'],
])('%s is in %s %s, %s in a cell', (day, yearName, text, shortText) => {
  const date = toLunarDate(day)
  expect([date.yearName, lunarText(date), date.shortText]).toEqual([yearName, text, shortText])
})
