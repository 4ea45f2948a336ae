/*
 * Gives a budget one spreadsheet row; an empty categoryName reads as 全部支出, a budget for all
 * spending.
 */
import type { AccountBudget } from '../accountBudget'
import type { Exported } from '../export'

export default {
  row: ({ year, month, categoryName, amount }) => ({
    月份: `${year}年${month}月`,
    分类: categoryName || '全部支出',
    预算: amount,
  }),
} satisfies Exported<AccountBudget>
