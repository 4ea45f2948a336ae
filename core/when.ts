// Days and times in a line of plain Chinese: 明天下午3点, 下周一上午9点半, 3月5日.
import { addDays, type DateTime, type Day, mondayOf, type Time, weekdayOf } from './date'
import { numberOf, numeral } from './numeral'

const twoDigits = (number: number) => String(number).padStart(2, '0')
/** The day that is so many months after a given month's; there may be none. */
function dayIn(year: number, month: number, day: number): Day | undefined {
  const first = new Date(Date.UTC(year, month - 1, 1)).toISOString().slice(0, 8)
  const text = first + twoDigits(day)
  return addDays(`${first}01`, day - 1) === text ? text : undefined
}

type Reading = (today: Day, ...parts: string[]) => Day | undefined
const number = `(${numeral})`

/** The first that fits counts. Groups that begin with what makes it no date, 上周五 or 5号楼, answer none. */
const days: [RegExp, Reading][] = [
  [
    /(\d{4})[年/-](\d{1,2})[月/-](\d{1,2})[日号]?/,
    (_today, year, month, day) => dayIn(Number(year), Number(month), Number(day)),
  ],
  [
    new RegExp(`([今明后]年)?${number}月${number}[日号]`),
    (today, named, month = '', day = '') => {
      const year = Number(today.slice(0, 4))
      const inYear = (later: number) =>
        numberOf(month) <= 12 ? dayIn(year + later, numberOf(month), numberOf(day)) : undefined
      if (named) return inYear(['今年', '明年', '后年'].indexOf(named))
      return [0, 1, 2, 3, 4].map(inYear).find(found => found && found >= today)
    },
  ],
  [
    new RegExp(`(这个?月|本月|下个?月)?${number}号(?![线楼店门桌院机车馆厅电])`),
    (today, named = '', day = '') => {
      const [year = 0, month = 0] = today.split('-').map(Number)
      const inMonth = (later: number) => dayIn(year, month + later, numberOf(day))
      if (named) return inMonth(named.startsWith('下') ? 1 : 0)
      return [0, 1, 2].map(inMonth).find(found => found && found >= today)
    },
  ],
  [new RegExp(`${number}天[之以]?后`), (today, count = '') => addDays(today, numberOf(count))],
  [
    /([每上几\d一二两三四]|下下|[下本这])?个?(?:周|星期|礼拜)([一二三四五六日天末])(?![程常报])/,
    (today, which, name = '') => {
      const weekday = ' 一二三四五六日'.indexOf(name.replace('天', '日').replace('末', '六'))
      const weeks = { 下下: 2, 下: 1, 本: 0, 这: 0 }[which ?? '']
      if (weeks !== undefined) return addDays(mondayOf(today), 7 * weeks + weekday - 1)
      return which && which !== '每' ? undefined : addDays(today, (weekday - weekdayOf(today) + 7) % 7)
    },
  ],
  [/大后天/, today => addDays(today, 3)],
  [/后天/, today => addDays(today, 2)],
  [/明(?:[天日]|(?=[早晚]))/, today => addDays(today, 1)],
  [/今(?:[天日]|(?=[早晚]))/, today => today],
]

/** Between which hours a word, or none, means the second half of the day: nobody means 3 in the night unless he says so. */
const lateHours: [word: RegExp, from: number, to: number][] = [
  [/凌晨|清晨|早|上午/, 24, 24],
  [/中午/, 1, 2],
  [/下午|傍晚/, 1, 11],
  [/晚|夜/, 5, 12],
  [/^$/, 1, 5],
]
const clock = new RegExp(
  `([今明](?=[早晚]))?(凌晨|清晨|早[上晨]?|上午|中午|下午|傍晚|晚上?|半夜|夜里)?\\s*${number}(?:[:：]([0-5]\\d)(?!\\d)|(?:点钟?整?|时)(?:(半|[一三]刻)|${number}分?)?(?!建议|意见|要求|原因|理由))`,
)

function timeOf(period = '', hour = '', ...minutes: (string | undefined)[]): Time | undefined {
  const [minute = ''] = minutes.filter(Boolean)
  const [, from, to] = lateHours.find(([word]) => word.test(period))!
  const said = period === '凌晨' && numberOf(hour) === 12 ? 0 : numberOf(hour)
  const isLate = said >= from && said <= to && !hour.startsWith('0')
  const past = { 半: 30, 一刻: 15, 三刻: 45 }[minute] ?? numberOf(minute)
  if (said > 24 || past > 59) return undefined
  const time = `${twoDigits(isLate ? said + 12 : said)}:${twoDigits(past)}`
  return time < '24' ? time : '23:59' // midnight ends the day that was named
}

/** What a day belongs to stays together with it: 周五的会议, 今晚, 周一到周三. */
const isBound = (after: string) =>
  /^(的|[之以]?前)|^[早晚]|^\s*[到至~-]\s*[\d一二两三四五六七八九十周早上中下晚]/.test(after)

/** Takes the place of what was read out of a line. 每周五 says more than the day that it begins on. */
function without(text: string, { 0: found, index }: RegExpExecArray) {
  const after = text.slice(index + found.length)
  return found.startsWith('每') || isBound(after) ? text : `${text.slice(0, index)} ${after}`
}

/** 一点 is mostly "a little", and 第三点 one of several. */
const isClock = ([, , period, hour]: RegExpExecArray, before: string) =>
  !before.endsWith('第') && (hour !== '一' || period !== undefined || /[天日号末一二三四五六]\s*$/.test(before))

/** The day and the time that a line names, each '' where there is none, and what else it says. */
export function readWhen(line: string, now: DateTime): { day: Day; time: Time; rest: string } {
  const today = now.slice(0, 10)
  let rest = line
  let time: Time = ''
  const hour = clock.exec(line)
  if (hour && isClock(hour, line.slice(0, hour.index))) time = timeOf(...hour.slice(2)) ?? ''
  if (hour && time) {
    rest = without(line, hour)
    // 今晚8点
    if (hour[1]) return { day: addDays(today, hour[1] === '明' ? 1 : 0), time, rest }
  }

  const isOver = time !== '' && time <= now.slice(11, 16)
  for (const [pattern, read] of days) {
    const found = pattern.exec(rest)
    const day = found && read(today, ...found.slice(1))
    if (!day) continue
    // 周五下午4点, said on a Friday evening
    const isNextWeek = isOver && day === today && /^每?个?(周|星期|礼拜)/.test(found[0])
    return { day: isNextWeek ? addDays(day, 7) : day, time, rest: without(rest, found) }
  }
  return { day: time && addDays(today, isOver ? 1 : 0), time, rest }
}
