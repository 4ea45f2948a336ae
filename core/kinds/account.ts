/*
 * Declares bookkeeping records, listed by `accountDate`, that name a category and a wallet and
 * follow the category's name.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '记账',
  counter: '笔',
  icon: 'account',
  list: 'accounts',
  newest: 'accountDate',
  trash: 7,
  names: { categoryId: 'accountCategory', walletId: 'accountWallet' },
  copies: { categoryName: ['categoryId', 'name'] },
  sharedIn: ['family'],
} satisfies DeclaredKind
