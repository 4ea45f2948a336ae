/*
 * Lets the days of chance make expenses with an amount from 1 to 50, as pick(50) gives 0 to 49.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'account accountList createAccount updateAccount deleteAccount',
  texts: ['remark'],
  sees: ['accountDate', 'amount', 'categoryName', 'type'],
  made: ({ pick, day }) => ({ amount: 1 + pick(50), accountDate: day(), type: 'expense' }),
} satisfies LivedKind
