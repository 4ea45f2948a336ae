import { latestBudgets } from '#core/accountBudget'
import { sql } from '../database'
import { text, whole, within } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { yuan } from './account'

const time = { year: whole.named('年份'), month: within(1, 12).named('月份') }
/** Without a category it is the whole month's. */
const budgets = records('accountBudget', { ...time, categoryName: text(50).named('分类'), amount: yuan })

const checked = <Budget extends { amount?: number }>(budget: Budget) =>
  budget.amount === undefined || budget.amount > 0 ? budget : refuse('请输入有效金额')

export default routes('/tallora/account/budget', budgets.crud, {
  /** What holds in a month: of each category the budget that was set for it last. */
  'GET /list': {
    query: time,
    run: ({ user, query: { year, month } }) => {
      const set = budgets.find(user, sql`year * 12 + month <= ${year * 12 + month}`)
      return [...latestBudgets(set).values()]
    },
  },
  /** A category has one budget a month: another one takes its place. */
  'POST /create': {
    body: budgets.sent,
    run: ({ user, body }) => {
      const { year = 0, month = 1, categoryName = '' } = body
      const known = budgets.first(user, { year, month, categoryName })
      return known ? budgets.update(user, known.id, checked(body)).id : budgets.create(user, checked(body))
    },
  },
  'PUT /update': {
    body: budgets.sent,
    run: ({ user, body }) => !!budgets.update(user, body.id ?? 0, checked(body)),
  },
})
