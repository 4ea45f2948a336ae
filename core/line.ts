// A line as somebody types or says it, and the record that he means: 明天下午3点开会, 记账午饭25元, 写日记…
import { addDays, addMinutes, type DateTime, weekdayOf } from './date'
import { type Book, bookingsOfLine } from './line-booking'
import { taskOfLine } from './line-task'

/** What a line may begin with; of several the longest counts. */
export const voiceCommandPhrases = {
  add_task: ['添加任务', '新建任务', '创建任务', '添加日程', '新建日程', '记下来', '添加待办', '待办'],
  add_memo: ['添加备忘', '新建备忘', '写备忘', '记备忘', '备忘录', '备忘'],
  add_diary: ['添加日记', '写日记', '记日记', '记录日记', '日记'],
  add_account: ['记账', '添加记账', '记一笔', '记录支出', '记录收入'],
  add_goal: ['添加目标', '新建目标', '设定目标'],
  add_countdown: ['添加纪念日', '新建倒数', '添加倒数日'],
  add_schedule: ['添加课程', '新建课程'],
  query_tasks: ['查看任务', '我的任务', '待办列表', '任务列表'],
  query_memos: ['查看备忘', '备忘列表', '我的备忘'],
  query_diary: ['查看日记', '日记列表'],
  query_account: ['查看记账', '账单查询', '消费记录'],
  query_goals: ['查看目标', '目标列表'],
  query_countdown: ['查看纪念日', '倒数日列表'],
} as const
type Command = keyof typeof voiceCommandPhrases

/** These begin many a title: they are commands where something parts them from the rest. 目标：早起 */
export const voiceCommandKeywords = {
  任务: 'add_task',
  日程: 'add_task',
  目标: 'add_goal',
  纪念日: 'add_countdown',
  倒数: 'add_countdown',
  课程: 'add_schedule',
} as const

/**
 * The prefix alone decides this: a new command whose key begins with query will match whole lines
 * only.
 */
const isQuery = (command: Command) => command.startsWith('query')
/** A query is the whole line, 查看任务进度 a title. 日记本 and 备忘录里的密码 are other words. */
const beginnings = [
  ...Object.entries(voiceCommandPhrases).flatMap(([command, phrases]) =>
    phrases.map(phrase => {
      // A query must reach the end of the line. Phrases under four characters also begin ordinary
      // words, so 日记本 or 记账软件 doesn't count as a command; longer ones take whatever follows.
      const end = isQuery(command as Command) ? '[。！!？?]?$' : phrase.length < 4 ? '(?![本里的]|软件|app)' : ''
      return { command: command as Command, phrase, end }
    }),
  ),
  ...Object.entries(voiceCommandKeywords).map(([phrase, command]) => ({ command, phrase, end: '(?=[\\s：:，,])' })),
]
  .sort((one, other) => other.phrase.length - one.phrase.length)
  .map(({ command, phrase, end }) => ({
    command,
    // 添加 任务
    pattern: new RegExp(`^\\s*(?:请|帮我|麻烦)*${[...phrase].join('\\s*')}${end}[\\s：:，、。,.]*`, 'i'),
  }))
/** 写昨天的日记 */
const dayOfDiary = /^\s*[写记补]?(今天|昨天|前天)的日记(?!本)[\s：:，、。,.]*/
const sum = '\\s*[¥￥]?[\\d零一二两三四五六七八九十百千万.,]+'
/** What somebody paid he has no more to do: 晚饭花了58块, 花了30块打车. */
const isSpent = new RegExp(
  `(?:花了|付了|赚了)${sum}(?:元|块[\\d一二三四五六七八九]?钱?)?[\\s。]*$|^\\s*(?:[今昨前]天)?花了${sum}[元块]`,
)

/**
 * Tries 昨天的日记 and its like first, since no phrase in beginnings covers them, then the patterns
 * from the longest phrase down, where the first match wins. Each pattern is anchored at the start,
 * so cutting off the length of said leaves the content: 记账午饭25元 gives 记账 and 午饭25元.
 */
function splitCommand(line: string): { command: Command; isSaid: boolean; said: string; content: string } {
  const [diary] = dayOfDiary.exec(line) ?? []
  if (diary) return { command: 'add_diary', isSaid: true, said: diary, content: line.slice(diary.length) }
  for (const { command, pattern } of beginnings) {
    const [said] = pattern.exec(line) ?? []
    if (said !== undefined) return { command, isSaid: true, said, content: line.slice(said.length) }
  }
  // Spending is looked for only when no command was said. The whole line is then the content, and
  // isSaid is false to tell a guess from a spoken command.
  return { command: isSpent.test(line) ? 'add_account' : 'add_task', isSaid: false, said: '', content: line }
}

/**
 * Reads the day out of said once more; a plain 写日记 doesn't match and counts as 今天. The place in
 * the list is the number of days back, so its order matters: 前天 is at 2 and gives today minus two.
 */
function diaryOf(content: string, said: string, now: DateTime) {
  const [, name = '今天'] = dayOfDiary.exec(said) ?? []
  return { content, mood: 3, diaryDate: addDays(now.slice(0, 10), -['今天', '昨天', '前天'].indexOf(name)) }
}

/**
 * The first number that stands before one of these units is the target: 30天跑100公里 gives 30.
 * Without any it is 1.
 */
const goalOf = (content: string, now: DateTime) => ({
  title: content,
  targetValue: Number(content.match(/(\d+)\s*(?:次|个|天|小时|公里|千克|公斤)/)?.[1] ?? 1),
  currentValue: 0,
  category: 'other',
  startDate: now.slice(0, 10),
})

/**
 * 2027年5月1日 becomes 2027-05-01, padded to the form that a Day has. A line without a full date,
 * year included, gets the day 30 days from now. The title keeps the date's words.
 */
function countdownOf(content: string, now: DateTime) {
  const [, ...date] = content.match(/(\d{4})[年-](\d{1,2})[月-](\d{1,2})/) ?? []
  const targetDate = date.length ? date.map(part => part.padStart(2, '0')).join('-') : addDays(now.slice(0, 10), 30)
  return { title: content, targetDate, isRepeat: false, backgroundColor: '#667eea' }
}

/**
 * 数学 8:30 starts at 08:30 and ends an hour later, at 09:30; without a time it starts at 09:00. The
 * weekday is today's, whatever the content says.
 */
function courseOf(content: string, now: DateTime) {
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

/** What a line asks for, and the record that it makes: none where it lacks what that needs. Queries make none. */
export function readLine(line: string, now: DateTime, book?: Book) {
  const { command, isSaid, said, content } = splitCommand(line)
  switch (command) {
    case 'add_task':
      // A bare 待办 leaves no content, so the command itself goes in and the task still gets a
      // title.
      return { command, isSaid, record: taskOfLine(content || line, now) }
    case 'add_memo': {
      const memo = { title: content.slice(0, 50), content, category: 'default', color: '#FEF3C7' }
      return { command, isSaid, record: content ? memo : undefined }
    }
    case 'add_diary':
      return { command, isSaid, record: content ? diaryOf(content, said, now) : undefined }
    case 'add_account': {
      // 记录支出 and 记录收入 say the kind within the command, which is cut off by now. bookingsOfLine
      // looks for it at the start of its line, so it is put back there.
      const kind = said.match(/支出|收入/)?.[0] ?? ''
      const bookings = bookingsOfLine(kind + content, now, book)
      // The record is just the first booking; who saves or shows all of them must go by bookings.
      // It is undefined for unclear sums and empty where none was found, and record is missing in
      // both cases.
      return { command, isSaid, record: bookings?.[0], bookings }
    }
    case 'add_goal':
      return { command, isSaid, record: goalOf(content, now) }
    case 'add_countdown':
      return { command, isSaid, record: countdownOf(content, now) }
    case 'add_schedule':
      return { command, isSaid, record: courseOf(content, now) }
    default:
      return { command, isSaid, record: undefined }
  }
}
/**
 * Inferred, so that each command stays tied to the record its case returns; partsOf relies on this
 * when it switches on command.
 */
export type LineReading = ReturnType<typeof readLine>
