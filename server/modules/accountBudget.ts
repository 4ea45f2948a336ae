import { budgetFields, budgetMonth, latestBudgets } from '#core/accountBudget'
import { summary } from '../long'
import { records } from '../records'
import { routes } from '../routes'
import { categoryOf, knowCategories } from './accountCategory'

const { year, month } = budgetFields
const time = { year, month }
/** Without a category it is the whole month's. */
const budgets = records('accountBudget', budgetFields, {
  offline: true,
  most: 1500,
  title: ({ year, month, categoryName }) => `${year}年${month}月${categoryName}预算`,
  derive: categoryOf,
  steps: [knowCategories('accountBudget')],
})

export default routes('/tallora/account/budget', budgets.crud, {
  /** All of them or, asked for a month, what holds in it. */
  'GET /list': {
    query: { ...budgets.asked, ...time },
    run: ({ user, query }) => {
      const { year, month, ...asked } = query
      if (!year) return budgets.list(user, asked)
      return summary(
        () => budgets.each(user),
        budget => budget,
        all => [...latestBudgets(all, budgetMonth({ year, month })).values()],
      )
    },
  },
})
