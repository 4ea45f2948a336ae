/*
 * Declares budgets, of which there is one for each year, month and category name together.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '预算',
  counter: '项',
  icon: 'account',
  list: 'budgets',
  names: { categoryId: 'accountCategory' },
  copies: { categoryName: ['categoryId', 'name'] },
  one: ['year', 'month', 'categoryName'],
} satisfies DeclaredKind
