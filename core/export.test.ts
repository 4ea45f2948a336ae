import { expect, test } from 'vitest'
import { normalizeCountdown } from './countdown'
import { toCsv } from './csv'
import { exportFile } from './export'
import { normalizeMemo } from './memo'
import { normalizeTask } from './task'

const now = new Date('2027-01-31T04:00:00Z')
const today = '2027-01-31'
const data = {
  tasks: [
    normalizeTask({ id: 1, title: '买*牛奶*, [急]', status: 1, priority: 2, dueDate: '2027-02-01T09:00:00' }),
    normalizeTask({ id: 2, title: '=1+1', status: 7 }),
  ],
  memos: [normalizeMemo({ id: 3, content: '他说"好"\n走吧', color: 'red' })],
  countdowns: [normalizeCountdown({ id: 4, title: '生日', targetDate: '1990-02-02', type: 1, isRepeat: true })],
  diaries: [{ id: 5 }],
  accounts: [{ id: 6 }],
}
const write = (format: 'json' | 'csv' | 'markdown', given: object = data) => exportFile(format, given, now, today)

test('a table is read by spreadsheets as it is: Chinese, quotes and lines whole, nothing as a formula', () => {
  const { name, text } = write('csv')
  expect(name).toBe('tallora_data_20270131.csv')
  const lines = text.split('\r\n')
  expect(lines.slice(0, 3)).toEqual([
    "\ufeff'=== 事项 ===",
    'ID,标题,状态,优先级,截止日期,创建时间',
    '1,"买*牛奶*, [急]",1,2,2027-02-01T09:00:00,',
  ])
  expect(lines[3]).toMatch(/^2,'=1\+1,/)
  expect(text).toContain('3,"他说""好""\n走吧",red,')
  expect(text).not.toContain('日记')
  expect(toCsv([['-', -5, null, '-5', '\t=1']])).toBe("\ufeff-,-5,,'-5,'\t=1")
})

test('a document counts all and lists what is to be read', () => {
  const { text } = write('markdown')
  const expected = [
    '- 事项数量：2\n- 备忘录数量：1\n- 纪念日数量：1\n- 目标数量：0\n- 日记数量：1',
    '1. **买\\*牛奶\\*, \\[急\\]** - 进行中\n   - 截止日期：2027-02-01T09:00:00\n\n2. **=1+1** - ',
    '   - 目标日期：1990-02-02\n   - 剩余天数：2 天',
  ]
  for (const part of expected) expect(text).toContain(part)
  expect(write('markdown', {}).text).not.toContain('事项列表')
})

test('the file that programs read holds every list', () => {
  const { exportTime, version, ...lists } = JSON.parse(write('json').text)
  expect([exportTime, version, Object.keys(lists)]).toEqual(['2027-01-31T04:00:00.000Z', '1.0.0', Object.keys(data)])
})
