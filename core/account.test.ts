/*
 * Checks how the account book counts, from reading a typed amount to sums by month, category and
 * day, and on to budgets. The tests on entries build them with `entry` and hand them to the
 * functions under test. Months and today's date are passed in as fixed texts, not taken from the
 * clock.
 */
import { expect, test } from 'vitest'
import {
  buildAccountPayload,
  categoryShares,
  dayHeading,
  entriesByDay,
  entriesOf,
  monthSums,
  normalizeAccountEntry,
  sumsOf,
} from './account'
import { budgetReport, normalizeBudget } from './accountBudget'
import { readAmount, sumYuan, yuanText } from './money'

/**
 * Goes through the payload and back, so the tests count entries as they look after the server's
 * form.
 */
const entry = (date: string, amount: number, category: string, type: 'expense' | 'income' = 'expense') =>
  normalizeAccountEntry({ ...buildAccountPayload({ date, amount, category, type }), id: `${date} ${category}` })

// A lone comma is a decimal sign, but in '1,234.56' it parts the thousands. 1.005 times 100 falls
// just short of 100.5 in floating point, so plain rounding would book 1.00.
test.each([
  ['12.5', 12.5],
  ['12。5', 12.5],
  ['１２．５', 12.5],
  ['12,5', 12.5],
  ['1,234.56', 1234.56],
  ['1.005', 1.01],
  ['0.005', 0.01],
  ['0.004', 0],
  ['-5', 0],
  ['.', 0],
  ['', 0],
  ['1e12', 0],
  ['5+5', 0],
  ['12 元', 12],
])('"%s" is booked as %d', (text, amount) => expect(readAmount(text)).toBe(amount))

test('money is added up in fen', () => {
  expect(sumYuan([0.1, 0.2])).toBe(0.3)
  expect(sumYuan(Array.from({ length: 1000 }, () => 1.1))).toBe(1100)
  expect([yuanText(0.1 + 0.2), yuanText(-12.5)]).toEqual(['¥0.30', '¥-12.50'])
})

test('a month holds its own entries, and shares go by the name of the category', () => {
  const entries = [
    entry('2027-01-31', 60, '交通'),
    entry('2027-01-01', 119.9, '餐饮'),
    entry('2027-01-01', 0.1, '餐饮'),
    entry('2027-01-05', 0.2, '', 'income'),
    entry('2026-12-31', 999, '餐饮'),
    entry('', 999, '餐饮'),
  ]
  // 60 + 119.9 + 0.1 make 180; December's entry and the one without a date stay out.
  expect(monthSums(entries, '2027-01')).toEqual({ income: 0.2, expense: 180, balance: -179.8 })
  const month = entriesOf(entries, '2027-01')
  expect(categoryShares(month, 'expense')).toEqual([
    { category: '餐饮', amount: 120, percent: 67 },
    { category: '交通', amount: 60, percent: 33 },
  ])
  expect(categoryShares(month, 'income')).toEqual([{ category: '其他', amount: 0.2, percent: 100 }])
  expect(sumsOf([])).toEqual({ income: 0, expense: 0, balance: 0 })
})

test('entries stand under their days; one without a day was written down today', () => {
  const entries = [entry('2027-01-02', 1, 'a'), entry('', 2, 'b'), entry('2027-01-03', 3, 'c', 'income')]
  // The entry without a date joins the income of the 3rd: 3 - 2 leaves 1.
  const days = entriesByDay(entries, '2027-01-03')
  expect(days.map(({ day, entries }) => [dayHeading(day, '2027-01-03'), sumsOf(entries)])).toEqual([
    ['今天', { expense: 2, income: 3, balance: 1 }],
    ['昨天', { expense: 1, income: 0, balance: -1 }],
  ])
  expect(dayHeading('2026-12-27', '2027-01-03')).toBe('2026年12月27日 周日')
})

test('a budget warns as soon as the user has set it, and the last one holds', () => {
  const entries = [entry('2027-02-01', 5200.5, '餐饮'), entry('2027-01-01', 9000, '餐饮')]
  const report = (...budgets: object[]) => budgetReport(entries, budgets.map(normalizeBudget), '2027-02')
  expect(report()).toEqual({ spent: 5200.5, categories: [{ category: '餐饮', spent: 5200.5 }] })
  expect(report({ year: 2027, month: 2, amount: 7435 }).level).toBe('warning') // 69.95 %, which the page tells as 70 %

  // For the whole month January's 5000 beats December's 9000, though it stands earlier in the
  // list: 5200.5 is 104 % of it. Of two budgets for the same month and category the one in front
  // wins, here 800 over 5. The share of a category isn't rounded before its level is chosen, so
  // 69.95 % stays normal.
  const set = [
    { year: 2027, month: 1, amount: 5000 },
    { year: 2026, month: 12, amount: 9000 },
    { year: 2027, month: 2, categoryName: '餐饮', amount: 7435 },
    { year: 2027, month: 2, categoryName: '旅游', amount: 800 },
    { year: 2027, month: 2, categoryName: '旅游', amount: 5 }, // another device had set it before
  ]
  expect(report(...set)).toMatchObject({
    isOver: true,
    left: -200.5,
    level: 'danger',
    categories: [
      { category: '餐饮', level: 'normal' }, // 69.95 %
      { category: '旅游', spent: 0, budget: 800 },
    ],
  })
})
