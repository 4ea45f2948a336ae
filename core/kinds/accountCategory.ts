/*
 * Declares a kind that names no other, while accounts and budgets copy its `name`.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '记账分类',
  icon: 'account',
  list: 'categories',
} satisfies DeclaredKind
