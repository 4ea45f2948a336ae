/*
 * Takes spoken lines through parsing and on to the drafts that the builders make of them, all
 * against one fixed clock time. The tables compare with toMatchObject, so a row names only the
 * fields it is about. The last table covers the written form of a transcript, which is independent
 * of commands.
 */
import { expect, test } from 'vitest'
import { commandBuilders, normalizeTranscript, parseVoiceCommand } from './voice-command'

const now = '2027-01-03T07:30:00' // a Sunday; in UTC still Saturday

// 待办列表 becomes a task because 待办 comes earlier among the phrases; 任务列表 is a query because phrases
// come before the keyword 任务.
test.each([
  ['', { command: null, content: '' }],
  [undefined, { command: null, content: '' }],
  ['买 牛奶', { command: null, content: '买牛奶', raw: '买 牛奶' }],
  [
    '添加任务，明天交报告',
    { command: 'add_task', content: '明天交报告', timeInfo: { type: 'tomorrow', text: '明天' } },
  ],
  ['添加 任务 明天 重要紧急 开会', { command: 'add_task', content: '明天重要紧急开会', priority: 'high' }],
  ['添加任务很重要的会', { priority: 'medium' }],
  ['记下来买牛奶', { command: 'add_task', content: '买牛奶', priority: null, amount: undefined }],
  ['待办列表', { command: 'add_task', content: '列表' }],
  ['任务列表', { command: 'query_tasks' }],
  ['日记今天很开心', { command: 'add_diary', content: '今天很开心' }],
])('%s', (line, expected) => expect(parseVoiceCommand(line)).toMatchObject(expected))

// In 记账3月5日午饭25。 the 3 and the 5 belong to a date, so 25 is the amount. 一起 holds a numeral that
// isn't at the end, so nothing is booked.
test.each([
  ['添加任务明天下午三点开会。', { title: '开会', dueDate: '2027-01-04T15:00:00', priority: 4 }],
  ['添加备忘买牛奶', { title: '买牛奶', content: '买牛奶' }],
  ['写日记今天很开心', { content: '今天很开心', diaryDate: '2027-01-03', mood: 3 }],
  ['记账午饭25元', { type: 1, amount: 25, categoryName: '餐饮', remark: '午饭25元', accountDate: '2027-01-03' }],
  ['记账3月5日午饭25。', { amount: 25 }],
  ['记账打车二十五块', { amount: 25 }],
  ['记账打车二十五', { amount: 25 }],
  ['记录收入工资8000', { type: 2, amount: 8000, categoryName: '工资' }],
  ['记账一起吃饭', undefined],
  ['添加目标跑步100公里', { title: '跑步100公里', targetValue: 100, startDate: '2027-01-03' }],
  ['添加目标早起', { targetValue: 1 }],
  ['添加纪念日结婚2025年5月20日', { title: '结婚2025年5月20日', targetDate: '2025-05-20' }],
  ['新建倒数放假', { targetDate: '2027-02-02' }],
  ['添加课程高数23:30', { courseName: '高数23:30', weekDay: 7, startTime: '23:30', endTime: '00:30' }],
])('%s makes a record', (line, expected) => {
  const parsed = parseVoiceCommand(line)
  const draft = commandBuilders[parsed.command as keyof typeof commandBuilders](parsed, now)
  // A missing draft has to be checked apart, since toMatchObject needs an object to compare with.
  if (expected) expect(draft).toMatchObject(expected)
  else expect(draft).toBeUndefined()
})

test.each([
  ['明天下午三点开会#工作', '明天下午3点开会 #工作。'],
  [' 二十七点三十分  几点了吗', '27点30分 几点了吗？'],
  ['十一点到二十点，', '11点到20点，'],
  ['', ''],
])('%s is heard as %s', (heard, written) => expect(normalizeTranscript(heard)).toBe(written))
