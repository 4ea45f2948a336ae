// The Chinese calendar of the years that the table knows.
import { addDays, type Day, daysBetween } from './date'
import { firstLunarDay, firstLunarYear, lastLunarDay, lunarYearTable } from './lunar-years'

/** What the table says of the lunar year that begins in a calendar year. */
function readYear(year: number) {
  const signs = year < firstLunarYear ? '' : lunarYearTable.slice(5 * (year - firstLunarYear)).slice(0, 5)
  if (!signs) return
  const [days = 0, leapMonthAfter = 0] = [...signs].map(sign => Number.parseInt(sign, 36))
  return { springFestival: addDays(`${year}-01-20`, days), leapMonthAfter, long: Number.parseInt(signs.slice(2), 36) }
}

const monthNames = '正月 二月 三月 四月 五月 六月 七月 八月 九月 十月 冬月 腊月'.split(' ')
const dayNames = (
  '初一 初二 初三 初四 初五 初六 初七 初八 初九 初十 十一 十二 十三 十四 十五 ' +
  '十六 十七 十八 十九 二十 二十一 二十二 二十三 二十四 二十五 二十六 二十七 二十八 二十九 三十'
).split(' ')

export interface LunarDate {
  /** 1 to 12; a leap month has the number and the name of the month that it repeats. */
  month: number
  day: number
  monthName: string
  dayName: string
  isLeapMonth: boolean
  /** 甲辰龙年 */
  yearName: string
  /** For a calendar's cell: the day, or on a month's first day the month as well. */
  shortText: string
}

export const springFestivalDate = (year: number): Day => readYear(year)?.springFestival ?? `${year}-02-15`

export function lunarYearName(year: number) {
  const nameIn = (cycle: string) => cycle.at((year - 4) % cycle.length)
  return `${nameIn('甲乙丙丁戊己庚辛壬癸')}${nameIn('子丑寅卯辰巳午未申酉戌亥')}${nameIn('鼠牛虎兔龙蛇马羊猴鸡狗猪')}年`
}

/** 闰二月初三 */
export const lunarText = ({ isLeapMonth, monthName, dayName }: LunarDate) =>
  (isLeapMonth ? '闰' : '') + monthName + dayName

function lunarDate(year: number, month: number, day: number, isLeapMonth = false): LunarDate {
  const monthName = monthNames[month - 1]!
  const dayName = dayNames[day - 1]!
  const date = { month, day, monthName, dayName, isLeapMonth, yearName: lunarYearName(year), shortText: dayName }
  return day === 1 ? { ...date, shortText: lunarText(date) } : date
}

/** Whether the table reaches the day: a calendar shows no lunar date where it would be a stand-in. */
export const isLunarKnown = (day: Day) => day >= firstLunarDay && day <= lastLunarDay

/** Outside the table every day counts as the first one of its year. */
export function toLunarDate(day: Day): LunarDate {
  const calendarYear = Number(day.slice(0, 4))
  const year = day < springFestivalDate(calendarYear) ? calendarYear - 1 : calendarYear
  const known = isLunarKnown(day) && readYear(year)
  if (!known) return lunarDate(year, 1, 1)
  const { springFestival, leapMonthAfter: leap, long } = known
  let rest = daysBetween(springFestival, day)
  let i = 0
  for (let length = 0; ; i++, rest -= length) {
    length = long & (2 ** i) ? 30 : 29
    if (rest < length) break
  }
  return lunarDate(year, leap > 0 && i >= leap ? i : i + 1, rest + 1, leap > 0 && i === leap)
}
