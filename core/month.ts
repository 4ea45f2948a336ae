// The days of a month as a calendar shows them.
import { addDays, type Day } from './date'

/** '2026-01' */
export type Month = string
/** 0 Sunday, 1 Monday */
export type WeekStart = 0 | 1

export const monthOf = (day: Day): Month => day.slice(0, 7)

/** Another month; a day stays the same day of its month, or becomes the last one where the other month is shorter. */
export function addMonths(date: Month | Day, count: number): Month | Day {
  const [year = NaN, month = NaN, day] = date.split('-').map(Number)
  const last = new Date(Date.UTC(year, month + count, 0))
  if (Number.isNaN(last.getTime())) return ''
  if (day) last.setUTCDate(Math.min(day, last.getUTCDate()))
  return last.toISOString().slice(0, date.length)
}

export const endOfMonth = (date: Month | Day): Day => addMonths(`${monthOf(date)}-31`, 0)

/** Days and months are named in the language that the app gives here. */
export const dateLanguage = { read: () => 'zh-CN' }
const isEnglish = () => dateLanguage.read() === 'en-US'
const englishMonths = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
const chineseWeekdays = '周日 周一 周二 周三 周四 周五 周六'.split(' ')
const englishWeekdays = 'Sun Mon Tue Wed Thu Fri Sat Sun'.split(' ')

/** "2026年1月" */
export function monthTitle(month: Month) {
  const [year, number = 0] = month.split('-').map(Number)
  return isEnglish() ? `${englishMonths[number - 1]} ${year}` : `${year}年${number}月`
}

/** "1月31日" */
export function dayTitle(day: Day) {
  const [, month = 0, date] = day.split('-').map(Number)
  return isEnglish() ? `${englishMonths[month - 1]} ${date}` : `${month}月${date}日`
}
/** "2026年1月31日" */
export const longDayTitle = (day: Day) =>
  isEnglish() ? `${dayTitle(day)}, ${day.slice(0, 4)}` : `${day.slice(0, 4)}年${dayTitle(day)}`

/** "1月31日"; a day of another year than the present one says its year. */
export const datedTitle = (day: Day, today: Day) =>
  day.slice(0, 4) === today.slice(0, 4) ? dayTitle(day) : longDayTitle(day)

/** With two digits each: "2026年01月", "2026年01月31日", "01月31日". */
export const paddedMonth = (month: Month) =>
  isEnglish() ? monthTitle(month) : month.replace(/(\d+)-(\d+)/, '$1年$2月')
export const paddedDay = (day: Day) =>
  isEnglish() ? longDayTitle(day) : day.replace(/(\d+)-(\d+)-(\d+)/, '$1年$2月$3日')
export const paddedDate = (day: Day) => (isEnglish() ? dayTitle(day) : paddedDay(day).slice(5))

/** "1/31" */
export const shortDate = (day: Day) => day.slice(5).split('-').map(Number).join('/')

export const weekdaysFrom = (start: WeekStart) =>
  (isEnglish() ? englishWeekdays.map(name => name.slice(0, 2)) : [...'日一二三四五六日']).slice(start, start + 7)
/** "周日", "周一" … */
export const weekdayTitles = () => (isEnglish() ? englishWeekdays : chineseWeekdays)
export const weekdayTitle = (day: Day) => weekdayTitles()[new Date(day).getUTCDay()] ?? ''
/** "星期日" */
export const weekdayName = (day: Day) => weekdayTitle(day).replace('周', '星期')

interface MonthDay {
  day: Day
  /** of the month */
  number: number
  isOutside: boolean
}

/**
 * Whole weeks from `weekStart` on. The cells around the month are blank, or hold the neighbours' days: then always six
 * weeks, so that the calendar keeps its height.
 */
export function monthGrid(month: Month, weekStart: WeekStart, withNeighbours = false): (MonthDay | undefined)[] {
  const first = `${month}-01`
  const before = (new Date(first).getUTCDay() - weekStart + 7) % 7
  const length = Number(endOfMonth(month).slice(8))
  const cells = withNeighbours ? 42 : Math.ceil((before + length) / 7) * 7
  return Array.from({ length: cells }, (_, i) => {
    const day = addDays(first, i - before)
    const isOutside = monthOf(day) !== month
    return isOutside && !withNeighbours ? undefined : { day, number: Number(day.slice(8)), isOutside }
  })
}
