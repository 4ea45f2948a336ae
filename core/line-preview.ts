// What a line will make, told before it is saved.
import { accountType } from './account'
import { firstWallets, walletName } from './accountWallet'
import type { DateTime } from './date'
import type { LineReading } from './line'
import type { Book } from './line-booking'
import { yuanText } from './money'
import { taskNote } from './next-reminder'
import { repeatText } from './repeat'
import type { Task } from './task'
import { lookUp } from './value'

/**
 * Stands in the 金额 row where bookings is undefined, which is how a line comes back when its sums
 * can't be matched to what each was for. An empty list means that no sum was found, and gets no
 * such row.
 */
export const unclearSums = '不止一个，请写明每笔是什么，或分开记'

/**
 * Query commands have no entry, so rowsOf falls back to 查看 for them. add_account reads 支出 here,
 * and rowsOf puts 收入 in its place when the record is an income.
 */
const kinds = {
  add_task: '任务',
  add_memo: '备忘',
  add_diary: '日记',
  add_account: '支出',
  add_goal: '目标（暂不支持自动创建）',
  add_countdown: '纪念日（暂不支持自动创建）',
  add_schedule: '课程（暂不支持自动创建）',
} as const

/** That it rings at its time goes without saying; that it won't, or only next time, doesn't. */
function reminderText(task: Pick<Task, 'dueDate' | 'reminderTime' | 'repeatType'>, now: DateTime) {
  const { dueDate, reminderTime } = task
  // Both texts run from year down to second, so comparing them as strings compares the times. An
  // empty reminderTime sorts before any time and goes to taskNote too.
  if (reminderTime <= now) return taskNote(task, now)
  const [day, time] = [reminderTime.slice(0, 10), reminderTime.slice(11, 16)]
  // With a task due 2027-01-05T15:00:00, a reminder at that moment gives an empty text, for which
  // rowsOf makes no row; one at 14:30 that day gives 14:30, one a day earlier 2027-01-04 15:00.
  return reminderTime === dueDate ? '' : day === dueDate.slice(0, 10) ? time : `${day} ${time}`
}

function partsOf({ command, record }: LineReading, now: DateTime, wallets: Book['wallets']): Record<string, string> {
  if (!record) return {}
  switch (command) {
    case 'add_task': {
      const { title, dueDate, endDate, endTime, timeMode, tags } = record
      const day = dueDate.slice(0, 10)
      return {
        内容: title,
        日期: endDate ? `${day} 至 ${endDate}` : day,
        时间: [timeMode && dueDate.slice(11, 16), endTime].filter(Boolean).join('-'),
        重复: repeatText(record),
        提醒: reminderText(record, now),
        标签: tags.join('、'),
      }
    }
    case 'add_account': {
      // A booking carries a walletId only if the line named a wallet, and the id may match none of
      // those passed in. Either way the text is empty and the row falls away.
      const wallet = wallets.find(({ id }) => id === record.walletId)
      return {
        内容: record.remark,
        分类: record.categoryName,
        钱包: wallet ? walletName(wallet) : '',
        日期: record.accountDate,
        金额: yuanText(record.amount),
      }
    }
    case 'add_memo':
      return { 内容: record.content }
    case 'add_diary':
      return { 内容: record.content, 日期: record.diaryDate }
    case 'add_goal':
      return { 内容: record.title }
    case 'add_countdown':
      return { 内容: record.title, 日期: record.targetDate }
    case 'add_schedule':
      return { 内容: record.courseName, 时间: `${record.startTime}-${record.endTime}` }
    default:
      return {}
  }
}

/** Row by row; what the line doesn't tell has none. */
function rowsOf(reading: LineReading, now: DateTime, wallets: Book['wallets']) {
  const isIncome = reading.command === 'add_account' && reading.record?.type === accountType.income
  const parts = {
    类型: isIncome ? '收入' : (lookUp(kinds, reading.command) ?? '查看（暂不支持）'),
    ...partsOf(reading, now, wallets),
    ...(reading.command === 'add_account' && !reading.bookings && { 金额: unclearSums }),
  }
  // Rows keep the order of the keys, so 类型 comes first.
  return Object.entries(parts).flatMap(([name, value]) => (value ? [{ name, value }] : []))
}

/** The rows of each record that the line makes. */
export const previewsOf = (reading: LineReading, now: DateTime, wallets: Book['wallets'] = firstWallets) =>
  reading.command === 'add_account' && reading.bookings?.length
    ? reading.bookings.map(record => rowsOf({ ...reading, record }, now, wallets))
    : [rowsOf(reading, now, wallets)]
