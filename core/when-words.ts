// How people name days, repeats and times of day: 周五, 每月15号, 下午3点半.
import { addDays, addMinutes, type DateTime, type Day, mondayOf, weekdayOf } from './date'
import { toLunarDate } from './lunar'
import { addMonths, endOfMonth, monthOf } from './month'
import { counted, numberOf, numeral } from './numeral'
import { workdays } from './repeat'
import { taskRepeat } from './task'

export interface Rule {
  repeatType: number
  repeatInterval?: number
  repeatDays?: string
  repeatNthDay?: number
}
export interface Clock {
  period: string
  hour: number
  minute: number
  /** 05:30 means what it says. */
  isExact: boolean
}
/** What a few words say. */
export interface Said {
  day?: Day
  endDay?: Day
  /** So many days later it is that day again: 周五. */
  comesAfter?: number
  /** 本周 ends on a day, but says more than that. */
  isVague?: boolean
  rule?: Rule
  /** What the days mean when a time follows: 周一到周五早上8点 comes back each week. */
  timedRule?: Rule
  clock?: Clock
  moment?: DateTime
  /** It names a day that isn't worked out here: 下个月第一个周一. Then a time in the line is of that day, not of today. */
  isUnknown?: true
}
export interface Calendar {
  now: DateTime
  today: Day
  /** Of what has been, days lie behind. */
  isPast: boolean
}
type Reading = readonly [words: string, read: (calendar: Calendar, ...parts: string[]) => Said | undefined]

const number = `(${numeral})`
export const upTo = '\\s*[到至~～—–-]\\s*'
const later = '[之以]?后(?![天勤台])'

const partsOfDay = '凌晨|清晨|早[上晨]?|上午|中午|下午|傍晚|晚上?|半夜|夜里|深夜|午夜'
/** Before a time 周3, 1/15 and 1月15 are days; 每周3次, 1/2杯 and 1月15人 are none. */
const timeAhead = `(?=\\s*(?:[凌清]晨|[上中下]午|[早晚]上|(?:${partsOfDay})?\\s*${numeral}(?:点|[:：][0-5]\\d)))`
/** 妈妈生日晚上6点 and 情人节晚上7点 are of days that only people know. 环节 and 第3节 are none. */
export const occasion = new RegExp(
  `(?:(?<![\\d第几两一二三四五六七八九十细环季章关情调小礼时])节|生日|那天)${timeAhead}`,
)
/** 周3下午2点, 周1到周5早上8点: the same line with the weekdays as words. */
export const withWeekdays = (line: string) =>
  line.replace(digitDays, days => days.replace(/\d/g, digit => '一二三四五六日'[Number(digit) - 1]!))
const digitDays = new RegExp(
  `(?:周|星期|礼拜)[1-7](?:(?:[、,，和到至~～—–-](?:周|星期|礼拜)?)[1-7])*(?!\\d)${timeAhead}`,
  'g',
)
const dayAhead = `(?![\\d零一二三四五六七八九十])${timeAhead}`

const around = [-4, -3, -2, -1, 0, 1, 2, 3, 4]
/** The next of some days; of what has been, the last. Some may not exist: 2月30日. */
function nearest({ today, isPast }: Calendar, dayAt: (offset: number) => Day) {
  const days = around.map(dayAt).filter(Boolean)
  const day = isPast ? days.filter(day => day <= today).at(-1) : days.find(day => day >= today)
  return day ? { day } : undefined
}
/** '' is none: 99999999天后 */
const known = (day: Day) => (day ? { day } : undefined)
/** '' where there is no such day. */
function dayIn(month: string, day: number): Day {
  const text = `${month}-${String(day).padStart(2, '0')}`
  return day > 0 && text <= endOfMonth(month) ? text : ''
}
const monthIn = (year: number, month: number) =>
  month > 0 && month <= 12 ? `${year}-${String(month).padStart(2, '0')}` : ''

/** In 明年 or 2028年; where none is named, in the nearest. */
function inYear(calendar: Calendar, named: string, dayIn: (year: number) => Day) {
  const thisYear = Number(calendar.today.slice(0, 4))
  if (!named) return nearest(calendar, offset => dayIn(thisYear + offset))
  return known(dayIn(Number.parseInt(named, 10) || thisYear + '去今明后'.indexOf(named[0]!) - 1))
}

/** 3月15日到18日; a range that runs backwards is none. */
const inMonths = (first: Said | undefined, months: number, day: string) =>
  first?.day ? dayIn(addMonths(monthOf(first.day), (months + 12) % 12), numberOf(day)) : ''
const withEnd = (first: Said | undefined, endDay: Day) =>
  first && endDay ? (endDay > first.day! ? { ...first, endDay } : undefined) : first

/** 3月15日, 明年3月15日, 12月30日到1月2日; there is no 2月30日. */
function dateFrom(calendar: Calendar, named = '', month = '', day = '', lastMonth = month, lastDay = ''): Said {
  const found = inYear(calendar, named, year => dayIn(monthIn(year, numberOf(month)), numberOf(day)))
  return (
    withEnd(found, lastDay && inMonths(found, numberOf(lastMonth) - numberOf(month), lastDay)) ?? { isUnknown: true }
  )
}
/** 15号, 下个月1号, 15号到18号 */
function dayFrom(calendar: Calendar, named = '', day = '', lastDay = '') {
  const dayAt = (offset: number) => dayIn(addMonths(monthOf(calendar.today), offset), numberOf(day))
  const found = named ? known(dayAt(weeksAway[named[0]!]!)) : nearest(calendar, dayAt)
  return withEnd(found, lastDay && inMonths(found, 0, lastDay))
}
/** 3号楼 and 5号电池 are no days. */
const noAddress = '(?![线楼厅站门桌院机车馆电会技师柜床房仓店位]|文件|选手|球[衣员]|字体)'

/** Months and days; with a star those of the lunar calendar. 除夕 is the day before. */
const festivals: Readonly<Record<string, string>> = {
  ...{ 元旦: '1-1', 劳动节: '5-1', 儿童节: '6-1', 国庆节: '10-1', 圣诞节: '12-25' },
  ...{ 除夕: '*1-1', 春节: '*1-1', 元宵节: '*1-15', 端午节: '*5-5', 七夕: '*7-7', 中秋节: '*8-15', 重阳节: '*9-9' },
}
const aYear = Array.from({ length: 385 }, (_, i) => i) // with a leap month
function nextFestival(today: Day, name: string) {
  const days = aYear.map(i => addDays(today, i))
  return known(
    days.find(each => {
      const day = name === '除夕' ? addDays(each, 1) : each
      const { month, day: number, isLeapMonth } = toLunarDate(day)
      const dates = [day.slice(5).split('-').map(Number).join('-'), `*${month}-${number}`]
      return !isLeapMonth && dates.includes(festivals[name]!)
    }) ?? '',
  )
}

const week = '(?:周|星期|礼拜)'
// 每周一起吃饭 names no Monday, 周日语课 no Sunday, 周日记得 does
const weekday = '(?:一(?!起(?![床飞夜]))|[二三四五]|六(?!福(?!利))|[日天](?![程常报语本气]|记(?!得)))'
// 周一四六级考试 is on a Monday, and so is 周一到三亚
const further = `${weekday}(?![一二三四五六七八九十百]*${counted})`
const weekdays = `${weekday}(?:[、,，和]?${week}?${further})*`
/** 1 Monday to 7 Sunday; nothing where they don't follow one another: 周二二手车. */
function weekdaysOf(names: string) {
  const days = [...names.replaceAll('天', '日')].map(name => '一二三四五六日'.indexOf(name) + 1).filter(Boolean)
  return days.every((day, i) => !i || day > days[i - 1]!) ? days : undefined
}
const weekly = (days: readonly number[], repeatInterval = 1): Rule => ({
  repeatType: taskRepeat.weekly,
  repeatInterval,
  repeatDays: days
    .map(day => day % 7)
    .sort()
    .join(),
})
const daysUpTo = (first: number, last: number) =>
  Array.from({ length: ((last - first + 7) % 7) + 1 }, (_, i) => ((first + i - 1) % 7) + 1)
const weeksAway: Readonly<Record<string, number>> = { 上上: -2, 上: -1, 本: 0, 这: 0, 下: 1, 下下: 2 }

/** 周六 and 下周六; several in a row, 周六到周日, are days of one week. */
function weekdaysFrom(calendar: Calendar, which: string, days: readonly number[]): Said | undefined {
  const dayAt = (offset: number) => addDays(mondayOf(calendar.today), 7 * offset + days[0]! - 1)
  const found = which ? { day: dayAt(weeksAway[which]!) } : nearest(calendar, dayAt)
  if (!found) return undefined
  if (days.length === 1) return which ? found : { ...found, comesAfter: 7 }
  return { ...found, endDay: addDays(found.day, days.length - 1), ...(!which && { timedRule: weekly(days) }) }
}

/**
 * Days that are named, but not worked out here. They are read whole: of 下个月第一个周一 and 下下个月3号 a part would be
 * another day.
 */
const unknownDays = [
  // 下个月第一个周一, 每月最后一个工作日, 第三周周一
  `(?:第${numeral}|最后|倒数第?${numeral})一?(?:个|${week}的?)?(?:${week}[一二三四五六日天末]|工作日)`,
  `[单双]${week}的?${week}?[一二三四五六日天]`,
  `(?:[农阴旧]历闰?${numeral}|[正腊冬])月(?:初?${numeral}[日号]?)?|大年初${numeral}`,
  `(?:${Object.keys(festivals).join('|')})(?:假期)?(?:[以之]?后|期间)|[去明后]年(?:${Object.keys(festivals).join('|')})`,
  `(?:上上|下下)个?月(?:的?${numeral}[日号])?|[上下]个?月的?(?:最后一天|[初底末])|月的?第${numeral}天`,
  `(?:[每上下这本]个?)?${week}的?(?:第${numeral}|最后一)天|每(?:个?季度|个?学期|半个?[年月])`,
].join('|')

/** At each place of a line the first that fits counts. */
export const dayWords: readonly Reading[] = [
  [`(?:(?:每|[上下这本])个?月的?)?(?:${unknownDays})`, () => ({ isUnknown: true })],
  ['每一?天|每日|每(?=[早晚])', () => ({ rule: { repeatType: taskRepeat.daily } })],
  [
    `每(隔?)${number}天`,
    (_, apart = '', days = '') => ({
      rule: { repeatType: taskRepeat.daily, repeatInterval: numberOf(days) + apart.length },
    }),
  ],
  // 隔天早上 is rather the next morning
  [
    '每?(?<!间)隔一?[天日](?![数早晚上中下凌清再就才又还到达送取来去回的是后])',
    () => ({ rule: { repeatType: taskRepeat.daily, repeatInterval: 2 } }),
  ],
  ['每个?工作日|工作日每天', () => ({ rule: { repeatType: taskRepeat.weekly, repeatDays: workdays } })],
  ['工作日', () => ({ timedRule: { repeatType: taskRepeat.weekly, repeatDays: workdays } })],
  [
    `(每|上上|下下|[上下本这])?个?${week}末`,
    (calendar, which = '') => (which === '每' ? { rule: weekly([6, 7]) } : weekdaysFrom(calendar, which, [6])),
  ],
  [
    `(每|上上|下下|[上下本这])?个?${week}(${weekday})${upTo}${week}?(${further})(每天)?`,
    (calendar, which = '', first = '', last = '', each = '') => {
      const days = daysUpTo(weekdaysOf(first)![0]!, weekdaysOf(last)![0]!)
      return each || which === '每' ? { rule: weekly(days) } : weekdaysFrom(calendar, which, days)
    },
  ],
  [
    `每逢?(?:(隔?)${number}个?${week}的?)?个?${week}(${weekdays})`,
    (_, apart = '', interval = '1', names = '') => {
      const days = weekdaysOf(names)
      // 每隔一周的周三 is every other one
      return days && { rule: weekly(days, Math.max(numberOf(interval), 1 + apart.length)) }
    },
  ],
  [
    `每?隔${week}(?:的?${week})?(${weekdays})`, // 隔周五, 隔周的周五
    (_, names = '') => {
      const days = weekdaysOf(names)
      return days && { rule: weekly(days, 2) }
    },
  ],
  // how often a week is no rule: 每周健身3次
  [`每个?${week}(?!.*次)`, ({ today }) => ({ rule: weekly([weekdayOf(today)]) })],
  ['每个?月(?:的?最后一天|底|末)', () => ({ rule: { repeatType: taskRepeat.monthly, repeatNthDay: 31 } })],
  [
    `每(?:${number}个|个)?月的?${number}[号日]`,
    (_, interval = '1', day = '') => {
      const repeatNthDay = numberOf(day)
      return repeatNthDay > 0 && repeatNthDay <= 31
        ? { rule: { repeatType: taskRepeat.monthly, repeatInterval: numberOf(interval), repeatNthDay } }
        : undefined
    },
  ],

  [
    `${week}(${weekdays})`,
    (calendar, names = '') => {
      const days = weekdaysOf(names)
      const isRow = days?.every((day, i) => day === days[0]! + i)
      return days && (isRow ? weekdaysFrom(calendar, '', days) : { rule: weekly(days) })
    },
  ],
  [
    `(上上|下下|[上下本这])?个?${week}(${weekday})`,
    (calendar, which = '', name = '') => weekdaysFrom(calendar, which, weekdaysOf(name)!),
  ],

  [
    '((?:19|20)\\d\\d)[年/-](\\d{1,2})[月/-](\\d{1,2})[日号]?',
    (_, year, month, day) => known(dayIn(monthIn(Number(year), Number(month)), Number(day))),
  ],
  // 6月7日8日 and 7、8号 are one span; days apart are not
  [
    `(?:${number}月)?(${numeral}(?:(?:[日号][、和]?|[、和])${numeral})+)[日号]${noAddress}`,
    (calendar, month = '', list = '') => {
      const days = list.split(/[日号、和]+/)
      const [first, last] = [days[0]!, days.at(-1)!]
      if (!days.every((day, i) => numberOf(day) === numberOf(first) + i)) return undefined
      return month ? dateFrom(calendar, '', month, first, month, last) : dayFrom(calendar, '', first, last)
    },
  ],
  [
    `([去今明后]年)?${number}月${number}(?:[日号]|(?=${upTo}${numeral}[日号])|${dayAhead})` +
      `(?:${upTo}(?:${number}月)?${number}[日号])?`,
    dateFrom,
  ],
  [`(?<![\\d/.])()(\\d{1,2})/(\\d{1,2})(?:${upTo}(?:(\\d{1,2})/)?(\\d{1,2}))?${dayAhead}`, dateFrom],
  // 3日游 takes three days, 25日下午 is one
  [
    `([上下这本]个?月)?的?${number}(?:号|日(?=[上下中]午|[早晚]上|凌晨|之?前)|(?=${upTo}${numeral}号${noAddress}))` +
      `(?:${upTo}${number}[日号])?${noAddress}`,
    dayFrom,
  ],

  [
    `(?<!每隔?)(?:${number}个?小时)?(?:${number}个?(半)?|半个?)(分钟|刻钟|小时)${later}`,
    ({ now }, hours = '0', count = '0', half = '', unit = '') => {
      const many = numberOf(count) + (half || count === '0' ? 0.5 : 0)
      const moment = addMinutes(now, 60 * numberOf(hours) + many * { 分钟: 1, 刻钟: 15, 小时: 60 }[unit]!)
      return moment ? { moment } : undefined
    },
  ],
  [`${number}天${later}`, ({ today }, count = '') => known(addDays(today, numberOf(count)))],
  [`${number}个?${week}${later}`, ({ today }, count = '') => known(addDays(today, 7 * numberOf(count)))],
  [`${number}个月${later}`, ({ today }, count = '') => known(addMonths(today, numberOf(count)))],
  [`[本这]个?${week}`, ({ today }) => ({ day: addDays(today, 6 - (weekdayOf(today) % 7)), isVague: true })],
  // its name says more than the day
  [
    `(${Object.keys(festivals).join('|')})(?![以之]?后|期间)`,
    ({ today, isPast }, name = '') => (isPast ? undefined : { ...nextFestival(today, name), isVague: true }),
  ],
  [
    `((?:19|20)\\d\\d年|[去今明后]年)?${number}月[底末]`,
    (calendar, year = '', month = '') => {
      const found = inYear(
        calendar,
        year,
        of => monthIn(of, numberOf(month)) && endOfMonth(monthIn(of, numberOf(month))),
      )
      return found && { ...found, isVague: true }
    },
  ],
  ['这个月|(?<!下个?)(?:本月|月[底末])', ({ today }) => ({ day: endOfMonth(today), isVague: true })],
  ...Object.entries({ 大前天: -3, 前天: -2, 昨: -1, 今: 0, 明: 1, 大后天: 3, '(?<![以之今此])后天(?!气)': 2 }).map(
    ([word, days]): Reading => [
      word + (word.length === 1 ? '(?:[天日]|(?=[早晚]))' : ''),
      ({ today }) => ({ day: addDays(today, days) }),
    ],
  ),
]

const period = `(${partsOfDay})?\\s*`
function clockOf(_: Calendar, period = '', hour = '', ...minutes: string[]): Said | undefined {
  const past = minutes.find(Boolean) ?? '0'
  const minute = { 半: 30, 一刻: 15, 三刻: 45 }[past] ?? numberOf(past)
  const clock = { period, hour: numberOf(hour), minute, isExact: /^0\d/.test(hour) }
  return clock.hour <= 24 && minute <= 59 ? { clock } : undefined
}
export const clockWords: readonly Reading[] = [
  [`${period}${number}[:：]([0-5]\\d)(?!\\d)`, clockOf],
  [`${period}${number}(?=${upTo}${numeral}点)`, clockOf], // 3到5点
  [
    `${period}${number}(?:点(?:钟(?!点工))?(?:整(?![理个改顿]))?(?!档|建议|意见|要求|原因|理由|想法|问题)|时(?=[整半\\d一二三四五]))` +
      `(?:(半(?!小时(?!工)|[个价程]|天(?![台气])|年(?![会检夜]))|[一三]刻)|零?${number}分(?![钟组手])|` +
      // minutes that nobody calls so are two signs long and count nothing: 8点15, but 3点3个人 and 8点四六级考试
      `([0-5]\\d(?!\\d|(?![周月年日天时分秒节期点千])${counted})|` +
      `(?:[二三四五]?十[一二三四五六七八九]?|零[一二三四五六七八九])(?![\\d零一二三四五六七八九十]|${counted})))?`,
    clockOf,
  ],
]
