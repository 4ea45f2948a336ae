import { budgetMonth, latestBudgets } from '#core/accountBudget'
import { sql } from '../database'
import { id, text, whole, within } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { yuan } from './account'
import { categoryOf, knowCategories } from './accountCategory'

const time = { year: whole.named('年份'), month: within(1, 12).named('月份') }
/** Without a category it is the whole month's. */
const budgets = records(
  'accountBudget',
  {
    ...time,
    categoryId: id.or(null).tiedTo('accountCategory', { categoryName: 'name' }),
    categoryName: text(50).named('分类'),
    amount: yuan,
  },
  {
    offline: true,
    most: 1500,
    title: ({ year, month, categoryName }) => `${year}年${month}月${categoryName}预算`,
    derive: categoryOf,
    steps: [knowCategories('accountBudget')],
  },
)

const checked = <Budget extends { amount?: number }>(budget: Budget) =>
  budget.amount === undefined || budget.amount >= 0 ? budget : refuse('请输入有效金额')

/** A category has one budget a month: the one that was set last, on whichever device. */
function settle(user: Owner, id: number) {
  const { year, month, categoryName } = budgets.get(user, id)
  const [last, ...others] = budgets.find(user, { year, month, categoryName }, { order: sql`createTime DESC, id DESC` })
  for (const other of others) budgets.removeForGood(user, other.id)
  return last!.id
}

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
  'POST /create': {
    body: budgets.sent,
    run: ({ user, body }) => settle(user, budgets.device.create(user, checked(body))),
  },
  'PUT /update': {
    body: budgets.sent,
    run: ({ user, body }) => budgets.device.update(user, body.id ?? 0, checked(body)),
  },
})
