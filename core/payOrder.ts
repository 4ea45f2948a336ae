// What is to be paid: an order or a recharge, in whole fen.

export const payStatus = { waiting: 0, paid: 10, closed: 30 } as const

/** Whoever wants to pay has so long. */
export const payMinutes = 30

/** What a payment is for. */
export const payApps = { order: 1, recharge: 2 } as const
export type PayApp = (typeof payApps)[keyof typeof payApps]

export type PayChannel = 'wallet' | 'mock'

/** How each can be paid. A balance doesn't grow out of itself. */
export const payChannelsOf = (app: PayApp, isSimulated: boolean): PayChannel[] => [
  ...(app === payApps.order ? (['wallet'] as const) : []),
  ...(isSimulated ? (['mock'] as const) : []),
]
export const payChannelNames: Record<PayChannel, string> = { wallet: '余额支付', mock: '模拟支付' }

/** Stands wherever somebody could take it for real. */
export const simulatedNotice = '示例商店：付款是模拟的，商品不会真的寄出'

/** What is to be paid, as its payer sees it. */
export interface PayOrder {
  id: number
  no: string
  /** One of `payStatus`. */
  status: number
  price: number
  expireTime: number
  appId: PayApp
  /** The order or the recharge that it is for. */
  merchantOrderId: number
  /** Why it can't be paid any more, if not for the time: "该团已满员". */
  closeReason: string
}

/** A payment that has run out is closed, whether anybody has done that yet or not. */
export const payStatusAt = ({ status, expireTime }: { status: number; expireTime: number }, at: number) =>
  status === payStatus.waiting && expireTime <= at ? payStatus.closed : status

/** Pays so much, and gets the bonus on top. */
export const rechargePackages = [
  { id: 1, payPrice: 5000, bonusPrice: 0 },
  { id: 2, payPrice: 10_000, bonusPrice: 500 },
  { id: 3, payPrice: 20_000, bonusPrice: 1500 },
  { id: 4, payPrice: 50_000, bonusPrice: 5000 },
]
export const largestRecharge = 500_000
export type RechargePackage = (typeof rechargePackages)[number]

/** A recharge that was paid. */
export interface WalletRecharge {
  id: number
  payPrice: number
  bonusPrice: number
  /** 10 is refunded. */
  refundStatus: number
  payChannelName: string
  payOrderChannelOrderNo: string
  payTime: number
}
