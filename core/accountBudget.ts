import { type AccountEntry, categorySums, entriesOf, monthSums } from './account'
import { sumYuan } from './money'
import type { Month } from './month'
import { cleaned, compareTexts, fieldsOf, type Id, idOf, percentOf, textOf, toNumber } from './value'

/** What the user means to spend: of a category or, without one, in the whole month. It holds until he sets another. */
export interface AccountBudget {
  id: Id
  year: number
  month: number
  categoryId: Id
  categoryName: string
  /** Yuan. */
  amount: number
}

/** Shown as samples, until the user has set his own. */
const sampleBudget = { month: 5000, category: 1000 }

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

/** How spending stands to a budget; a sample warns of nothing. */
function compare(spent: number, budget: number | undefined, sample: number) {
  const limit = budget ?? sample
  const isSample = budget === undefined
  const isOver = !isSample && spent > limit
  return { spent, budget: limit, left: sumYuan([limit, -spent]), isSample, isOver }
}

export function budgetReport(entries: readonly AccountEntry[], budgets: readonly AccountBudget[], month: Month) {
  const set = latestBudgets(budgets, month)
  const whole = compare(monthSums(entries, month).expense, set.get('')?.amount, sampleBudget.month)
  const percent = percentOf(whole.spent, whole.budget)
  const spent = new Map(
    categorySums(entriesOf(entries, month), 'expense').map(({ category, amount }) => [category, amount]),
  )
  const names = new Set([...spent.keys(), ...set.keys()].filter(Boolean))
  return {
    ...whole,
    percent,
    level: whole.isSample ? 'normal' : levelOf(percent),
    categories: [...names].map(category => {
      const row = compare(spent.get(category) ?? 0, set.get(category)?.amount, sampleBudget.category)
      const percent = (row.spent / row.budget) * 100
      return { ...row, category, percent, level: row.isSample ? 'normal' : levelOf(percent) }
    }),
  } as const
}
