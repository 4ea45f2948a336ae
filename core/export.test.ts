/*
 * The same data is written in all three formats, and each is checked for what its readers need:
 * cells that spreadsheets leave alone, escaped text for people, complete lists for programs.
 * Moment and day are passed to `exportFile` as fixed values.
 */
import { expect, test } from 'vitest'
import { normalizeAccountEntry } from './account'
import { normalizeCountdown } from './countdown'
import { toCsv } from './csv'
import { type ExportedData, exportFile } from './export'
import { normalizeMemo } from './memo'
import { normalizeTask } from './task'

const now = new Date('2027-01-31T04:00:00Z')
const today = '2027-01-31'
/**
 * The awkward cases are here on purpose: Markdown signs, a title like a formula, an unknown
 * status, quotes with a line break, and an empty list.
 */
const data = {
  tasks: [
    normalizeTask({ id: 1, title: '买*牛奶*, [急]', status: 1, priority: 2, dueDate: '2027-02-01T09:00:00' }),
    normalizeTask({ id: 2, title: '=1+1', status: 7 }),
  ],
  memos: [normalizeMemo({ id: 3, title: '他说', content: '他说"好"\n走吧', color: 'red' })],
  countdowns: [normalizeCountdown({ id: 4, title: '生日', targetDate: '1990-02-02', type: 1, isRepeat: true })],
  diaries: [],
  accounts: [
    normalizeAccountEntry({ amount: 12.5, categoryName: '餐饮', accountDate: today, walletId: 7, tags: 'a,b' }),
  ],
  wallets: [{ id: 7, type: 'cash' }],
}
const write = (format: 'json' | 'csv' | 'markdown', given: ExportedData = data) => exportFile(format, given, now, today)

test('a table is read by spreadsheets as it is: bookkeeping first, words for codes, nothing as a formula', () => {
  const { name, text } = write('csv')
  expect(name).toBe('tallora_data_20270131.csv')
  expect(text.split('\r\n').slice(0, 7)).toEqual([
    '\ufeff"\t=== 记账 ==="',
    '日期,类型,分类,金额,钱包,备注,标签',
    '2027-01-31,支出,餐饮,12.5,现金,,a、b',
    '',
    '"\t=== 事项 ==="',
    'ID,标题,状态,优先级,截止日期,创建时间',
    '1,"买*牛奶*, [急]",进行中,重要不紧急,2027-02-01T09:00:00,',
  ])
  expect(text).toMatch(/\r\n2,'=1\+1,/)
  expect(text).toContain('3,他说,"他说""好""\n走吧",red,')
  // The table leaves out an empty list, though the document below still counts it as 0.
  expect(text).not.toContain('日记')
  // A number, or a dash alone, stays as it is; text that could start a formula gets an apostrophe,
  // even behind a tab.
  expect(toCsv([['-', -5, null, '-5+A1', '\t=1']])).toBe('\ufeff-,-5,,\'-5+A1,"\'\t=1"')
  // Spreadsheets would spoil these texts: "0123" loses its zero, "3-12" becomes a date and "12E3"
  // 12000.
  const [texts, others] = [
    ['0123', '622848001234567', 1798834572144, '3-12', '12E3', '+86 138-0013-8000'],
    ['0.5', 0, today],
  ]
  // Arrays in a template are joined by commas, which yields the expected row.
  expect(toCsv([[...texts, ...others]])).toBe(`\ufeff${texts.map(text => `"\t${text}"`)},${others}`)
})

test('a document counts all and lists what is to be read', () => {
  const { text } = write('markdown')
  // The birthday returns each year, so from 31 January to 2 February 2 days are left, although the
  // date shown is from 1990.
  const expected = [
    '- 事项数量：2\n- 备忘录数量：1\n- 纪念日数量：1\n- 目标数量：0\n- 日记数量：0',
    '1. **买\\*牛奶\\*, \\[急\\]** - 进行中\n   - 截止日期：2027-02-01T09:00:00\n\n2. **=1+1** - ',
    '1. **他说**\n   他说"好"\n走吧',
    '   - 目标日期：1990-02-02\n   - 剩余天数：2 天',
  ]
  for (const part of expected) expect(text).toContain(part)
  expect(write('markdown', {}).text).not.toContain('事项列表')
})

test('the file that programs read holds every list', () => {
  const { exportTime, version, ...lists } = JSON.parse(write('json').text)
  // Comparing the keys also fixes the order of the lists and shows that the empty one is kept.
  expect([exportTime, version, Object.keys(lists)]).toEqual(['2027-01-31T04:00:00.000Z', '1.0.0', Object.keys(data)])
})
