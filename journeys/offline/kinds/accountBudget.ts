/*
 * Sets a budget of 0 to 2 for some account category, with an undefined name while there is none.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'accountBudget budgetList',
  texts: [],
  sees: ['year', 'month', 'amount', 'categoryName'],
  taps: ({ one, store, pick }) => store('accountBudget').setBudget!(one('accountCategory')?.name, pick(3)),
} satisfies LivedKind
