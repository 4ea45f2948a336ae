// A user's records as a file of his own.
import { type Countdown, daysLeft } from './countdown'
import { toCsv } from './csv'
import type { Day } from './date'
import type { Memo } from './memo'
import { type Task, taskStatusLabel } from './task'
import { fieldsOf } from './value'

export const exportFormats = {
  json: { name: 'JSON', extension: 'json' },
  csv: { name: 'CSV', extension: 'csv' },
  markdown: { name: 'Markdown', extension: 'md' },
}
export type ExportFormat = keyof typeof exportFormats

/** The lists by their plural names. There may be more of them than the tables show. */
export interface ExportedData {
  tasks?: readonly Task[]
  memos?: readonly Memo[]
  countdowns?: readonly Countdown[]
  goals?: readonly object[]
  diaries?: readonly object[]
}

const exportAsJson = (data: ExportedData, now: Date) =>
  JSON.stringify({ exportTime: now.toISOString(), version: '1.0.0', ...data }, null, 2)

function exportAsCsv({ tasks = [], memos = [], countdowns = [] }: ExportedData) {
  const section = (title: string, header: string, rows: unknown[][]) =>
    rows.length ? [[title], header.split(','), ...rows, []] : []
  return toCsv([
    ...section(
      '=== 事项 ===',
      'ID,标题,状态,优先级,截止日期,创建时间',
      tasks.map(task => [task.id, task.title, task.status, task.priority, task.dueDate, task.createTime]),
    ),
    ...section(
      '=== 备忘录 ===',
      'ID,内容,颜色,创建时间',
      memos.map(memo => [memo.id, memo.content, memo.color, memo.createTime]),
    ),
    ...section(
      '=== 纪念日 ===',
      'ID,标题,目标日期,类型,创建时间',
      countdowns.map(each => [each.id, each.title, each.targetDate, each.type, fieldsOf(each).createTime]),
    ),
  ])
}

const escapeMarkdown = (text: string) => text.replace(/[*_[\]]/g, '\\$&')

function exportAsMarkdown(data: ExportedData, now: Date, today: Day) {
  const { tasks = [], memos = [], countdowns = [], goals = [], diaries = [] } = data
  const section = (title: string, entries: string[][]) =>
    entries.length
      ? [title, '', ...entries.flatMap(([first, ...rest], i) => [`${i + 1}. ${first}`, ...rest, '']), '']
      : []
  return [
    '# Tallora 数据导出',
    '',
    `导出时间：${now.toLocaleString('zh-CN')}`,
    '',
    '---',
    '',
    '## 📊 数据统计',
    '',
    `- 事项数量：${tasks.length}`,
    `- 备忘录数量：${memos.length}`,
    `- 纪念日数量：${countdowns.length}`,
    `- 目标数量：${goals.length}`,
    `- 日记数量：${diaries.length}`,
    '',
    '---',
    '',
    ...section(
      '## ✅ 事项列表',
      tasks.map(({ title, status, dueDate }) => [
        `**${escapeMarkdown(title)}** - ${taskStatusLabel(status)}`,
        ...(dueDate ? [`   - 截止日期：${dueDate}`] : []),
      ]),
    ),
    ...section(
      '## 📝 备忘录',
      memos.map(({ content }) => [escapeMarkdown(content)]),
    ),
    ...section(
      '## 🎉 纪念日',
      countdowns.map(countdown => [
        `**${escapeMarkdown(countdown.title)}**`,
        `   - 目标日期：${countdown.targetDate}`,
        `   - 剩余天数：${daysLeft(countdown, today)} 天`,
      ]),
    ),
  ].join('\n')
}

const writers = { json: exportAsJson, csv: exportAsCsv, markdown: exportAsMarkdown }

/** The file's name and its text. */
export const exportFile = (format: ExportFormat, data: ExportedData, now: Date, today: Day) => ({
  name: `tallora_data_${today.replaceAll('-', '')}.${exportFormats[format].extension}`,
  text: writers[format](data, now, today),
})
