/*
 * Turns an account entry into a spreadsheet row, looking up its wallet among the exported wallets
 * by id; its table goes ahead of the others.
 */
import { type AccountEntry, accountType } from '../account'
import { normalizeWallet, walletName } from '../accountWallet'
import type { Exported } from '../export'
import { fieldsOf, sameId } from '../value'

/**
 * With no wallets list in the data, the default empty one finds nothing and the wallet's cell
 * stays undefined.
 */
const walletOf = ({ walletId }: AccountEntry, wallets: readonly object[] = []) =>
  wallets.find(wallet => sameId(fieldsOf(wallet).id, walletId))

export default {
  isFirst: true,
  row(entry, { wallets }) {
    const wallet = walletOf(entry, wallets)
    return {
      日期: entry.date,
      类型: entry.typeValue === accountType.income ? '收入' : '支出',
      分类: entry.category,
      金额: entry.amount,
      钱包: wallet && walletName(normalizeWallet(wallet)),
      备注: entry.remark,
      标签: entry.tags.join('、'),
    }
  },
} satisfies Exported<AccountEntry>
