// What happens in the shop is told once, in the transaction in which it happens: who refuses it undoes all of it. Features
// listen in their own modules.
import type { TradeOrder, TradeOrderItem } from '#core/order'
import type { Owner } from '../owner'
import type { Asked } from './prices'

interface Events {
  orderMade(member: Owner, order: TradeOrder, asked: Asked): void
  /** So many pieces of a variant leave the stock: when the order is made, or only when it is paid. */
  goodsTaken(member: Owner, order: TradeOrder, goods: { skuId: number; count: number }): void
  orderPaid(member: Owner, order: TradeOrder): void
  /** Unpaid, or with all its money given back. */
  orderClosed(member: Owner, order: TradeOrder): void
  /** Its member has the goods. */
  orderCompleted(member: Owner, order: TradeOrder): void
  /** The amount holds the freight, too, where that came back with it. */
  itemRefunded(member: Owner, order: TradeOrder, item: TradeOrderItem, amount: number): void
  rechargePaid(member: Owner, recharge: { id: number; payPrice: number; bonusPrice: number }): void
}
type Listener = Partial<Events>

const listeners = new Map<string, Listener>()
export const listen = (feature: string, listener: Listener) => void listeners.set(feature, listener)

export function emit<Name extends keyof Events>(name: Name, ...what: Parameters<Events[Name]>) {
  for (const listener of listeners.values()) (listener[name] as ((...what: unknown[]) => void) | undefined)?.(...what)
}

type Hold = (member: Owner, order: TradeOrder, what: 'handOut' | 'refundItem') => string | undefined
const holds = new Map<string, Hold>()

/**
 * Keeps an order from being shipped or handed over, or a line of it from being refunded by itself, as long as a feature has
 * a sentence that says why. The whole order can be closed all the same.
 */
export const hold = (feature: string, why: Hold) => void holds.set(feature, why)

export const whyHeld: Hold = (...about) => [...holds.values()].map(why => why(...about)).find(Boolean)
