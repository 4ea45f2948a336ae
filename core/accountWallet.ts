import { oneOf } from './fields'
import { limited, limitTexts, takes } from './limits'
import { cleaned, fieldsOf, type Id, idOf, lookUp, textOf } from './value'

/** Where money lies or goes through; an entry may name one. */
export interface AccountWallet {
  id: Id
  name: string
  type: string
}

export const walletTypes = {
  cash: { name: '现金', icon: '💵' },
  bank: { name: '银行卡', icon: '💳' },
  alipay: { name: '支付宝', icon: '🔵' },
  wechat: { name: '微信', icon: '🟢' },
  credit: { name: '信用卡', icon: '💳' },
  other: { name: '其他', icon: '📦' },
}
export const walletType = (type: string) => lookUp(walletTypes, type) ?? { name: '未知', icon: '💳' }
export const walletName = ({ name, type }: Pick<AccountWallet, 'name' | 'type'>) => name || walletType(type).name

const walletTexts = limitTexts('accountWallet', { name: { name: '钱包名称', longest: 20 } })

export const walletFields = takes('accountWallet', {
  name: limited(walletTexts.name),
  type: oneOf(...(Object.keys(walletTypes) as (keyof typeof walletTypes)[])).named('钱包类型'),
})

export function normalizeWallet(value?: unknown): AccountWallet {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    name: textOf(record.name),
    type: textOf(record.type),
  })
}

/** What a book begins with. Every device knows them by these ids: it is one set, wherever the book was opened first. */
export const firstWallets = ['cash', 'bank', 'alipay', 'wechat'].map(type =>
  normalizeWallet({ id: `temp_wallet_${type}`, type }),
)
