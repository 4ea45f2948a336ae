// When something is meant to be, as a line of plain Chinese tells it: 明天下午3点到5点, 每周五, 20分钟后.
import { addDays, addMinutes, type DateTime, type Day, type Time } from './date'
import { numeral } from './numeral'
import { nextDay } from './repeat'
import {
  type Calendar,
  type Clock,
  clockWords,
  dayWords,
  occasion,
  type Rule,
  type Said,
  upTo,
  withWeekdays,
} from './when-words'

/** Each '' where the line names none. */
export interface When {
  day: Day
  /** The last one of several. */
  endDay: Day
  time: Time
  endTime: Time
  rule?: Rule
  /** The line without what was read for sure. */
  rest: string
}

const edges = /^[\s，、。,.；;：:-]+|[\s，、。,.；;：:-]+$/g
/** A text without what was left of the words that were taken out of it: 面试（明天下午3点） */
export const trimmed = (text: string) =>
  text
    .replace(/[（(]\s*[）)]/g, '')
    .replace(edges, '')
    .replace(/\s+(?=[，。、])/g, '')
    .replace(/\s+/g, ' ')

/** Words that stand together: 明天下午3点到5点. */
interface Phrase extends Said {
  start: number
  end: number
  endClock?: Clock
}

const compiled = (words: typeof dayWords) => words.map(([pattern, read]) => [new RegExp(pattern, 'y'), read] as const)
const [days, clocks] = [compiled(dayWords), compiled(clockWords)]

/** 三点水, 四点底, 1点1滴, 五点共圆 and 3点钟方向 are no hours. */
const points = new RegExp(
  `^${numeral}点(?:水(?![果电管费产上利泥])|${numeral}?滴|底(?![楼层])|式(?!样)|论|透视|共[圆线面]|一线|之间|钟方向|需要|[：:](?!\\d))`,
)
/** 三点五公里; behind a day, 明天6点5公里, it is an hour all the same. */
const decimal = new RegExp(
  `^${numeral}点[\\d一二三四五六七八九](?:倍|公里|千米|米|公斤|斤|千克|克|吨|升|厘米|寸|度|万|亿|折|版|个?小时|%)`,
)
export const isNoHour = (words: string) => points.test(words) || decimal.test(words)
/** 有三点需要注意 and 记住两点 number what follows; 只有三点有空 doesn't. */
const numbers = /(?:(?<![只才还])有|[这那下]|记住|注意|强调)$/
const fullHour = new RegExp(`^${numeral}点(?![半整钟的零一三\\d]|[二四五]?十)`)

/** 早一点 is a little earlier, 一点水果 a little fruit; 第三点 and 3.5点 are no hours, 一周一次 names no Monday. */
function isMeant(words: string, before: string, isJoined: boolean) {
  if (/[农阴旧]历$/.test(before) || (words.startsWith('明') && before.endsWith('小'))) return false
  if (points.test(words)) return false
  if (!isJoined && (decimal.test(words) || (fullHour.test(words) && numbers.test(before)))) return false
  if (
    !isJoined &&
    /^[\d零一二三四五六七八九十周]/.test(words) &&
    /[第几月\d.零一二两三四五六七八九十百千万]点?$/.test(before)
  )
    return false
  const [little, how] = /^([早晚]?)一点(?![半钟\d]|[零二三四五]?十)/.exec(words) ?? []
  return !little || (how ? /[今明每]$/.test(before) : isJoined)
}

const isRange = new RegExp(`^${upTo}$`)
/** 明天和后天, 明天到周五: the days of one span, which lies ahead. */
function isSpan(last: Phrase, { day = '' }: Said, between: string, today: Day) {
  if (!last.day || last.clock || last.day < today) return false
  if (isRange.test(between)) return day > last.day
  return /^\s*[、和]?\s*$/.test(between) && day === addDays(last.endDay ?? last.day, 1)
}
/** Puts together what stands together; days apart or two times are two phrases. */
function add(phrases: Phrase[], next: Phrase, line: string, today: Day) {
  const last = phrases.at(-1)
  const between = line.slice(last?.end, next.start)
  if (last?.clock && next.clock && !last.endClock && isRange.test(between)) {
    last.endClock = next.clock
    last.end = next.end
  } else if (last && isSpan(last, next, between, today)) {
    last.endDay = next.endDay ?? next.day!
    last.end = next.end
  } else if (last && !between.trim() && (next.clock ? !last.clock && !last.moment : last.day && last.day === next.day))
    Object.assign(last, next, { start: last.start })
  else phrases.push(next)
}

function scan(typed: string, calendar: Calendar) {
  const line = withWeekdays(typed)
  const phrases: Phrase[] = []
  for (let start = 0; start < line.length; start++) {
    const before = line.slice(0, start)
    const isJoined = phrases.at(-1)?.end === before.trimEnd().length && start > 0
    for (const [pattern, read] of calendar.isPast ? days : [...days, ...clocks]) {
      pattern.lastIndex = start
      const found = pattern.exec(line)
      const said =
        found &&
        isMeant(found[0] + line.slice(pattern.lastIndex), before, isJoined) &&
        read(calendar, ...found.slice(1))
      if (!said) continue
      add(phrases, { ...said, start, end: start + found[0].length }, line, calendar.today)
      start += found[0].length - 1
      break
    }
  }
  return phrases
}

/** Hours after the start of the day that is named: 今晚1点 are 25. Nobody means 3 in the night unless he says so. */
function hoursOf({ period, hour, isExact }: Clock) {
  if (/晚|夜/.test(period)) return hour < 5 || hour === 12 ? (hour % 12) + 24 : hour < 12 ? hour + 12 : hour
  const isLate = { 中午: hour < 4, 下午: hour < 12, 傍晚: hour < 12, '': hour < 6 && !isExact }[period] && hour > 0
  return isLate ? hour + 12 : period === '凌晨' && hour === 12 ? 0 : hour
}
const minutesOf = (clock: Clock) => 60 * hoursOf(clock) + clock.minute

/** The end of a time takes over its half of the day: 下午3点到5点, 9点到3点. */
function endOf(start: Clock, end: Clock) {
  const from = minutesOf(start)
  const until = minutesOf({ ...end, period: end.period || start.period })
  return until <= from && !end.period ? until + 12 * 60 : until
}

/** When a time is on a day or, where none is named, next. */
function momentOf(clock: Clock, { day, comesAfter }: Said, now: DateTime): DateTime {
  const today = now.slice(0, 10)
  const at = addMinutes(`${day ?? today}T00:00`, minutesOf(clock))
  if (day && day !== today) return at
  const inDays = (days: number) => addMinutes(at, days * 24 * 60)
  // at half past midnight 今晚1点 is still to come, in this night
  if (hoursOf(clock) >= 24 && inDays(-1) > now) return inDays(-1)
  if (at > now) return at
  if (!day || comesAfter) return inDays(comesAfter ?? 1)
  // 今天6点下班 is in the evening, 今天早上6点 is over
  return !clock.period && clock.hour < 12 && inDays(0.5) > now ? inDays(0.5) : at
}

/** Words that a phrase belongs to keep it: 周五的会议, 20号之前, 推迟到明天, 每年3月5日. */
const holdsBefore = /(?:[从自到至离是比在明]|每年|提前)\s*$/
const holdsAfter =
  /^\s*(?:[的那这多是]|[、和]?\d+[日号]|左右|前后|前(?![往台端])|[之以][前后内间]|后(?![勤台])|起(?![床飞来早夜身草])|[到至~～—–-]\s*[\d一二两三四五六七八九十周早上中下晚])/
const isHeld = (line: string, { start, end, clock, isVague }: Phrase, next?: Phrase) =>
  isVague ||
  holdsBefore.test(line.slice(0, start)) ||
  holdsAfter.test(line.slice(end)) ||
  (!clock && /[昨今明每]$/.test(line.slice(start, end))) || // 今晚看电影
  (line.slice(0, start).trim() !== '' && line.slice(end).includes('的')) || // 订周二去北京的票
  (next !== undefined && /^\s*[、和跟与或及]?\s*$/.test(line.slice(end, next.start)))

/** 今天6点到8点 may be in the evening: the end follows the start. Nothing where it lies on another day. */
function endTimeOf(at: DateTime, clock: Clock, end: Clock): Time {
  const until = addMinutes(at, endOf(clock, end) - minutesOf(clock))
  if (until === `${addDays(at.slice(0, 10), 1)}T00:00:00`) return '23:59'
  return until > at && until.slice(0, 10) === at.slice(0, 10) ? until.slice(11, 16) : ''
}

/** The first day of a rule that begins today or, 从下周一开始每天跑步, later. */
function firstDay(rule: Rule, time: Time, now: DateTime, start = now.slice(0, 10)) {
  const isOver = time !== '' && `${start}T${time}` <= now
  return nextDay({ ...rule, repeatInterval: 1 }, isOver ? start : addDays(start, -1), start) ?? ''
}

/** The line without a few of its words. */
function without(line: string, { start, end }: Phrase) {
  const [before, after] = [line.slice(0, start), line.slice(end)]
  return /\s$/.test(before) || /^\s/.test(after) ? `${before.trimEnd()} ${after.trimStart()}` : before + after
}

/** The day and time that a line names. Of what has been, a booking say, only the day counts. */
export function readWhen(line: string, now: DateTime, isPast = false): When {
  const today = now.slice(0, 10)
  const said = scan(line, { now, today, isPast })
  // 昨天下午3点的会议纪要 is a title
  const phrases = said.filter(({ day, endDay }) => (isPast ? day && day <= today : !day || (endDay ?? day) >= today))

  /** 买明天下午3点的票 tells when something else is; 明天下午3点的飞机 is the thing itself. */
  function isOwn({ start, end, day, clock }: Phrase) {
    if (!/^[的那]/.test(line.slice(end))) return true
    return !line.slice(0, start).trim() && day !== undefined && addMinutes(`${day}T00:00`, minutesOf(clock!)) > now
  }
  const dated = phrases.find(({ rule }) => rule) ?? phrases.find(({ day, moment }) => day ?? moment)
  const isLost = !dated && (phrases.some(({ isUnknown }) => isUnknown) || occasion.test(line))
  const timed = phrases.find(
    phrase => phrase.clock && !phrase.isUnknown && !isLost && (phrase === dated || !dated?.clock) && isOwn(phrase),
  )
  const { endClock } = timed ?? {}
  // nobody gets up in the afternoon
  const clock = timed?.clock && { ...timed.clock, isExact: timed.clock.isExact || /起床|日出/.test(line) }
  const rule = dated?.rule ?? (clock && (dated ?? timed)?.timedRule)

  let at = dated?.moment ?? (clock ? momentOf(clock, dated ?? {}, now) : '')
  if (rule) {
    const time = clock && minutesOf(clock) === 24 * 60 ? '23:59' : at.slice(11, 16)
    const start = dated?.rule && phrases.find(({ day }) => day)?.day
    at = `${firstDay(rule, time, now, start)}T${time}`
  }
  const endTime = clock && endClock ? endTimeOf(at, clock, endClock) : ''
  const endDay = (!clock && !isPast && dated?.endDay) || ''

  // an end that has no place in the record stays in its title
  const isWhole = Boolean(endTime || !endClock) && Boolean(endDay || rule || !dated?.endDay)
  const used = said.filter(phrase => phrase === dated || phrase === timed)
  // nor is a line cut that tells of more: 7点起床8点出门
  const isOne = rule !== undefined || used.length === said.length
  const isSure = isWhole && isOne && !used.some(phrase => isHeld(line, phrase, said[said.indexOf(phrase) + 1]))
  return {
    day: at.slice(0, 10) || dated?.day || '',
    endDay,
    time: at.slice(11, 16),
    endTime,
    ...(rule && { rule }),
    rest: isSure ? used.reduceRight(without, line) : line,
  }
}
