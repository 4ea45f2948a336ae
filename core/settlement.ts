// What an order would cost, as the shop works it out before it is made. Amounts are whole fen.
import type { Address } from './address'
import type { CouponOffer } from './coupon'
import type { TradeOrderItem } from './order'

export interface Settlement {
  /** One of `orderTypes`. Coupons, and points for money, are for ordinary ones. */
  type: number
  items: Pick<TradeOrderItem, 'skuId' | 'spuName' | 'picUrl' | 'properties' | 'price' | 'count'>[]
  price: {
    totalPrice: number
    deliveryPrice: number
    discountPrice: number
    couponPrice: number
    pointPrice: number
    /** Taken off for members of a higher level. */
    vipPrice?: number
    payPrice: number
  }
  /** What makes up the `discountPrice`. */
  promotions: { name: string; price: number }[]
  /** Those that the member can still use; `match` tells which are for this order. */
  coupons: (CouponOffer & { match: boolean })[]
  /** Where it goes to. */
  address: Address | null
  totalPoint: number
  /** What it takes of them. */
  usePoint: number
}
