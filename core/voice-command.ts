// A spoken line as a command: 添加任务明天开会. Who builds a record takes the command and what the clock shows.
import { accountType } from './account'
import { addDays, addMinutes, type DateTime, weekdayOf } from './date'
import { numberOf, numeral } from './numeral'
import { priceIn, priorityWordOf, taskOfLine, timeInfoOf } from './quick-input'
import { textOf } from './value'

/** What a line may begin with; the first that fits counts. */
export const voiceCommandPhrases = {
  add_task: ['添加任务', '新建任务', '创建任务', '记下来', '待办'],
  add_memo: ['添加备忘', '新建备忘', '写备忘', '记下来'],
  add_diary: ['添加日记', '写日记', '记录日记', '今天的日记'],
  add_account: ['记账', '添加记账', '记录支出', '记录收入'],
  add_goal: ['添加目标', '新建目标', '设定目标'],
  add_countdown: ['添加纪念日', '新建倒数', '添加倒数日'],
  add_schedule: ['添加课程', '添加日程', '新建课程'],
  query_tasks: ['查看任务', '我的任务', '待办列表', '任务列表'],
  query_memos: ['查看备忘', '备忘列表', '我的备忘'],
  query_diary: ['查看日记', '日记列表'],
  query_account: ['查看记账', '账单查询', '消费记录'],
  query_goals: ['查看目标', '目标列表'],
  query_countdown: ['查看纪念日', '倒数日列表'],
} as const
type VoiceCommand = keyof typeof voiceCommandPhrases

/** Only where no phrase fits. */
export const voiceCommandKeywords = {
  待办: 'add_task',
  任务: 'add_task',
  备忘: 'add_memo',
  日记: 'add_diary',
  记账: 'add_account',
  目标: 'add_goal',
  纪念日: 'add_countdown',
  倒数: 'add_countdown',
  课程: 'add_schedule',
  日程: 'add_schedule',
} as const

/**
 * The order decides, as the first fitting entry wins: all phrases in the order of their table,
 * then the keywords. Were the keywords first, 任务列表 would be caught by 任务 and make a task instead
 * of a query.
 */
const beginnings: readonly (readonly [string, VoiceCommand])[] = [
  ...Object.entries(voiceCommandPhrases).flatMap(([command, phrases]) =>
    phrases.map(phrase => [phrase, command as VoiceCommand] as const),
  ),
  ...Object.entries(voiceCommandKeywords),
]

/**
 * Spaces inside go too, so 添加 任务 fits the phrase 添加任务. Anything but a text becomes the empty text,
 * which fits no beginning.
 */
export const normalizeCommandText = (value: unknown) => (typeof value === 'string' ? value.replace(/\s/g, '') : '')

/** Without a currency any number counts that is neither a day nor a time, and one in characters at the end. */
function amountIn(text: string) {
  // The lookahead also refuses a further digit, so 15日 can't give a 1 by matching less. In
  // 3月5日午饭25。 both date numbers drop out and 25 is left.
  const [, digits] = text.match(/(?:^|[^\d.])(\d+(?:\.\d+)?)(?![\d.年月日号点时:：])/) ?? []
  // One full stop may follow: 打车二十五 has an amount, 一起吃饭 has none.
  const [characters] = text.match(new RegExp(`${numeral}(?=[。.]?$)`)) ?? []
  const plain = digits ?? characters
  // A price with its currency goes first. 0 stands for no amount, and parseVoiceCommand turns it
  // into undefined.
  return priceIn(text) ?? (plain ? numberOf(plain) : 0)
}

/**
 * Cuts the beginning off and reads time, priority and amount from the rest: 添加任务，明天交报告 leaves
 * 明天交报告 as content, without the comma. The raw value stays in the result because the cut can take
 * away words that a builder needs.
 */
export function parseVoiceCommand(value: unknown) {
  const text = normalizeCommandText(value)
  // Where nothing fits, the phrase is empty and the command null, so the whole line stays as
  // content, with its punctuation.
  const [phrase = '', command = null] = beginnings.find(([beginning]) => text.startsWith(beginning)) ?? []
  const remainingText = text.slice(phrase.length)
  return {
    command,
    content: remainingText.replace(command ? /^[，、。,.]+/ : '', ''),
    raw: value,
    timeInfo: timeInfoOf(remainingText),
    priority: priorityWordOf(remainingText),
    amount: amountIn(remainingText) || undefined,
    remainingText,
  }
}
export type ParsedVoiceCommand = ReturnType<typeof parseVoiceCommand>

/**
 * The content still holds the words for time and priority; taskOfLine reads them itself, relative
 * to now, and the parsed timeInfo and priority aren't used here.
 */
const buildTaskFromCommand = ({ content }: ParsedVoiceCommand, now: DateTime) => taskOfLine(content, now)

const buildMemoFromCommand = ({ content }: ParsedVoiceCommand) => ({
  title: content.slice(0, 50),
  content,
  category: 'default',
  color: '#FEF3C7',
})

const buildDiaryFromCommand = ({ content }: ParsedVoiceCommand, now: DateTime) => ({
  content,
  mood: 3,
  diaryDate: now.slice(0, 10),
})

export const isIncome = (text: unknown) => /收入|存入|加钱/.test(normalizeCommandText(text))

/** Without an amount there is nothing to book. */
function buildAccountFromCommand({ content, raw, amount }: ParsedVoiceCommand, now: DateTime) {
  // An undefined amount is returned as it is, which tells the caller that there is no record.
  // Income is looked for in the raw line: in 记录收入工资8000 the word 收入 belongs to the phrase and is
  // gone from the content.
  return (
    amount && {
      type: isIncome(raw) ? accountType.income : accountType.expense,
      categoryName: isIncome(raw) ? '工资' : '餐饮',
      amount,
      accountDate: now.slice(0, 10),
      remark: content,
    }
  )
}

/**
 * The target is a number directly before one of these units, 100 in 跑步100公里; a goal without one,
 * such as 早起, gets 1.
 */
const buildGoalFromCommand = ({ content }: ParsedVoiceCommand, now: DateTime) => ({
  title: content,
  targetValue: Number(content.match(/(\d+)(?:次|个|天|小时|公里|千克|公斤)/)?.[1] ?? 1),
  currentValue: 0,
  category: 'other',
  startDate: now.slice(0, 10),
})

function buildCountdownFromCommand({ content }: ParsedVoiceCommand, now: DateTime) {
  // A date needs its year, and single digits are padded: 2025年5月20日 gives 2025-05-20. Without a
  // date the day is 30 days ahead, 2027-02-02 from 2027-01-03.
  const [, ...date] = content.match(/(\d{4})[年-](\d{1,2})[月-](\d{1,2})/) ?? []
  const targetDate = date.length ? date.map(part => part.padStart(2, '0')).join('-') : addDays(now.slice(0, 10), 30)
  return { title: content, targetDate, isRepeat: false, backgroundColor: '#667eea' }
}

function buildCourseFromCommand({ content }: ParsedVoiceCommand, now: DateTime) {
  // Without a time such as 23:30 the course starts at 09:00. It lasts an hour, and as only hour
  // and minute are kept of the end, 23:30 ends at 00:30.
  const [, hour = '09', minute = '00'] = content.match(/(\d{1,2}):(\d{2})/) ?? []
  const startTime = `${hour.padStart(2, '0')}:${minute}`
  return {
    courseName: content,
    weekDay: weekdayOf(now.slice(0, 10)),
    startTime,
    endTime: addMinutes(startTime, 60).slice(11, 16),
    classroom: '',
    remark: '',
  }
}

/** The record that a command asks for; nothing where it lacks what the record needs. Queries make none. */
export const commandBuilders = {
  add_task: buildTaskFromCommand,
  add_memo: buildMemoFromCommand,
  add_diary: buildDiaryFromCommand,
  add_account: buildAccountFromCommand,
  add_goal: buildGoalFromCommand,
  add_countdown: buildCountdownFromCommand,
  add_schedule: buildCourseFromCommand,
}

/**
 * Longer forms are tried before single characters, so 二十七点 becomes 27点. The unit is only looked
 * at, not taken, and so stays in the text.
 */
const clockNumber =
  /(?:十[一二三四五六七八九]?|[一二三四五六七八九]十[一二三四五六七八九]?|[零一二两三四五六七八九])(?=[点时分])/g
const question = /吗|么|哪|什么|怎么|如何|为什么|何时|何地|谁/

/** What was heard, as one would write it: 「明天下午三点开会#工作」 becomes 「明天下午3点开会 #工作。」. */
export function normalizeTranscript(value: unknown) {
  const text = textOf(value)
    .trim()
    .replace(clockNumber, number => String(numberOf(number)))
  // Nothing is added to an empty text or after a closing mark or comma. A question word counts
  // anywhere in the text, not just at its end.
  const end = !text || /[。！？.!?；;，,]$/.test(text) ? '' : question.test(text) ? '？' : '。'
  // Whitespace is reduced first, so a line break before # is already a space and doesn't get a
  // second one. A # at the very start gets none.
  return (text + end).replace(/\s+/g, ' ').replace(/([^ ])#/g, '$1 #')
}
