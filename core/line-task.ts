// The task in a line: 提醒我明天下午3点交房租 #家.
import type { DateTime } from './date'
import { numberOf, numeral } from './numeral'
import { ruleOf } from './repeat'
import { newDraft, taskOf } from './task-draft'
import { readWhen, trimmed } from './when'

const tag = /[#＃]([^\s#＃，。,、；;！!？?]+)/g

const early = new RegExp(`提前(${numeral}|半)个?(分钟|小时|天)[^提]{0,2}提醒我?(?:一下|一声)?`)
/** 提醒我妈 is about somebody else. */
const request = /(?:请|麻烦|帮我|记得|到时候?)*提醒我(?:一下|一声)?(?![们妈爸爷奶姥外公婆老哥姐弟妹儿女孩媳爱家同朋])/
const minutesIn: Readonly<Record<string, number>> = { 分钟: 1, 小时: 60, 天: 24 * 60 }

/** How many minutes ahead it rings; nothing leaves that to what is usual. */
function readReminder(line: string) {
  const [ahead, count = '', unit = ''] = early.exec(line) ?? []
  if (ahead) return { lead: (count === '半' ? 0.5 : numberOf(count)) * minutesIn[unit]!, rest: line.replace(ahead, '') }
  const rest = line.replace(request, '')
  return { lead: rest === line ? undefined : 0, rest }
}

function priorityIn(text: string) {
  const [isImportant, isUrgent] = [/(?:^|[^不])重要/.test(text), /(?:^|[^不])紧急/.test(text)]
  return isImportant ? (isUrgent ? 1 : 2) : isUrgent ? 3 : 4
}

/** Words that are no date stay in the title. */
export function taskOfLine(line: string, now: DateTime) {
  const today = now.slice(0, 10)
  const words = line.replace(tag, ' ')
  const { lead, rest: asked } = readReminder(words)
  const { day, endDay, time, endTime, rule, rest } = readWhen(asked, now)
  // a day without a time reminds at nine o'clock, if that is still to come
  const isTold = time !== '' || rule !== undefined || (day !== '' && `${day}T09:00:00` > now)
  const task = taskOf(
    {
      ...newDraft('all', today),
      title: trimmed(rest) || trimmed(asked) || line.trim(),
      date: day,
      endDate: endDay,
      time,
      endTime,
      timeMode: endTime ? 'range' : time ? 'time' : 'allday',
      quadrant: priorityIn(words),
      lead: isTold ? lead : undefined,
    },
    today,
  )
  const tags = [...new Set([...line.matchAll(tag)].map(([, name = '']) => name))]
  return { ...task, tags, ...(rule && ruleOf({ ...rule }, day)) }
}
