import { type AccountEntry, categorySums, entriesOf, monthSums } from './account'
import { Field, id, text, whole, within, yuan } from './fields'
import { takes } from './limits'
import { sumYuan } from './money'
import type { Month } from './month'
import { refuse } from './refusal'
import { cleaned, compareTexts, fieldsOf, type Id, idOf, textOf, toNumber } from './value'

/** What the user means to spend: of a category or, without one, in the whole month. It holds until he sets another. */
export interface AccountBudget {
  id: Id
  year: number
  month: number
  categoryId: Id
  categoryName: string
  /** Yuan; 0 from the month on in which it was taken away. */
  amount: number
}

export const budgetFields = takes('accountBudget', {
  year: whole.named('年份'),
  month: within(1, 12).named('月份'),
  categoryId: id.or(null).tiedTo('accountCategory'),
  categoryName: text(50).named('分类').chosen,
  amount: new Field<number | null>(
    'REAL',
    (value, zone) => {
      const amount = yuan.read(value, zone)
      return amount < 0 ? refuse('请输入有效金额') : amount
    },
    null, // 0 is said
  ).named('金额'),
})

export function normalizeBudget(value?: unknown): AccountBudget {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    year: toNumber(record.year),
    month: toNumber(record.month),
    categoryId: idOf(record.categoryId),
    categoryName: textOf(record.categoryName),
    amount: toNumber(record.amount),
  })
}

/** '2027-01' */
export const budgetMonth = ({ year, month }: Pick<AccountBudget, 'year' | 'month'>): Month =>
  `${year}-${String(month).padStart(2, '0')}`

/** What holds in a month: of each category the budget that was set for it last. Lists have the newest in front. */
export const latestBudgets = <Budget extends Pick<AccountBudget, 'year' | 'month' | 'categoryName'>>(
  budgets: readonly Budget[],
  month: Month,
) => {
  const inOrder = budgets
    .filter(budget => budgetMonth(budget) <= month)
    .reverse()
    .sort((one, other) => compareTexts(budgetMonth(one), budgetMonth(other)))
  return new Map(inOrder.map(budget => [budget.categoryName, budget]))
}

export type BudgetLevel = 'normal' | 'warning' | 'danger'
const levelOf = (percent: number): BudgetLevel => (percent >= 90 ? 'danger' : percent >= 70 ? 'warning' : 'normal')

/** How spending stands to a budget, where there is one. */
function compare(spent: number, budget = 0, round = (percent: number) => percent) {
  if (!budget) return { spent }
  const percent = round((spent / budget) * 100)
  return { spent, budget, left: sumYuan([budget, -spent]), isOver: spent > budget, percent, level: levelOf(percent) }
}

export function budgetReport(entries: readonly AccountEntry[], budgets: readonly AccountBudget[], month: Month) {
  const set = latestBudgets(budgets, month)
  const spent = new Map(
    categorySums(entriesOf(entries, month), 'expense').map(({ category, amount }) => [category, amount]),
  )
  const names = new Set([...spent.keys(), ...set.keys()].filter(Boolean))
  return {
    ...compare(monthSums(entries, month).expense, set.get('')?.amount, Math.round),
    categories: [...names]
      .map(category => ({ category, ...compare(spent.get(category) ?? 0, set.get(category)?.amount) }))
      .filter(({ spent, budget }) => spent || budget),
  }
}
