// Who brings others to the shop earns by their orders. Amounts are whole fen, times milliseconds.

/** How many percent of what was paid for the goods go to whoever brought the buyer, and to whoever brought him in turn. */
export const commissionRates = [10, 5] as const
export const commissionOf = (paid: number, rate: number = commissionRates[0]) => Math.floor((paid * rate) / 100)

/** So long a commission is frozen after the order was paid. */
export const frozenDays = 7

export interface BrokerageUser {
  /** False when the shop has barred the member. */
  brokerageEnabled: boolean
  /** What can be withdrawn now: below 0 when refunds took back what was already withdrawn. */
  brokeragePrice: number
  frozenPrice: number
}

export interface BrokerageUserSummary {
  brokeragePrice: number
  frozenPrice: number
  yesterdayPrice: number
  /** What was paid out so far. */
  withdrawPrice: number
  firstBrokerageUserCount: number
  secondBrokerageUserCount: number
}

export const recordStatus = { waiting: 0, settled: 1, cancelled: 2 } as const
export const recordStatusNames = ['待结算', '已结算', '已取消'] as const

export interface BrokerageRecord {
  id: number
  title: string
  /** Below 0 where something was taken. */
  price: number
  /** One of `recordStatus`. */
  status: number
  statusName: string
  /** 1 is an order. */
  bizType: number
  /** Of an order its number. */
  bizId: string
  createTime: number
}

export const withdrawStatus = { waiting: 0, paid: 1, refused: 2 } as const
export const withdrawStatusNames = ['审核中', '已到账', '已拒绝'] as const

const account = { userAccount: '提现账号' }
const person = { userName: '收款真名' }
const bank = { bankName: '提现银行', bankAddress: '开户地址' }
const code = { qrCodeUrl: '收款码' }

/** Where commission can go, by its code: what the app calls it, and what has to be told. */
export const withdrawTypes: Record<WithdrawType, { name: string; label: string; icon: string; asks: AccountNames }> = {
  1: { name: '钱包余额', label: '钱包余额', icon: 'wallet', asks: {} },
  2: { name: '银行卡转账', label: '银行卡转账', icon: 'bank', asks: { ...account, ...person, ...bank } },
  3: { name: '微信收款码', label: '微信账户', icon: 'wechat', asks: code },
  4: { name: '支付宝收款码', label: '支付宝账户', icon: 'alipay', asks: code },
  5: { name: '微信零钱', label: '微信零钱', icon: 'wechat_api', asks: person },
  6: { name: '支付宝余额', label: '支付宝余额', icon: 'alipay_api', asks: { ...account, ...person } },
}
export type WithdrawType = 1 | 2 | 3 | 4 | 5 | 6
export const toBalance = 1

export interface WithdrawAccount {
  userAccount: string
  userName: string
  bankName: string
  bankAddress: string
  /** A picture. */
  qrCodeUrl: string
}
type AccountNames = Partial<Record<keyof WithdrawAccount, string>>

export interface BrokerageWithdraw extends WithdrawAccount {
  id: number
  type: WithdrawType
  typeName: string
  price: number
  /** One of `withdrawStatus`. */
  status: number
  statusName: string
  whyRefused: string
  createTime: number
}

/** Someone whom the member brought, or who was brought by such a one. */
export interface BrokerageUserChildSummary {
  id: number
  avatar: string
  nickname: string
  /** When he was brought. */
  brokerageTime: number
  /** How many he brought himself. */
  brokerageUserCount: number
  /** What his orders brought the member. */
  orderCount: number
  brokeragePrice: number
}

export interface BrokerageUserRank {
  id: number
  avatar: string
  nickname: string
  /** In the ranking by people. */
  brokerageUserCount?: number
  /** In the ranking by commission. */
  brokeragePrice?: number
}
