// What is to be paid: an order or a recharge, in whole fen.

export const payStatus = { waiting: 0, paid: 10, closed: 30 } as const

/** Whoever wants to pay has so long. */
export const payMinutes = 30

/** What a payment is for. */
export const payApps = { order: 1, recharge: 2 } as const
export type PayApp = (typeof payApps)[keyof typeof payApps]

export type PayChannel = 'wallet' | 'mock'

/** How each can be paid: a balance doesn't grow out of itself. */
export const payChannels: Record<PayApp, readonly PayChannel[]> = {
  [payApps.order]: ['wallet', 'mock'],
  [payApps.recharge]: ['mock'],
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
