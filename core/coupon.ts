// What the shop takes off: coupons, and what it gives to whoever buys much. Amounts are whole fen, times milliseconds.
import { toDateString } from './date'

/** For which goods something counts. */
export const offerScopes = { all: 1, goods: 2, categories: 3 } as const
type OfferScope = (typeof offerScopes)[keyof typeof offerScopes]

/** A coupon takes off an amount, or leaves a share to be paid. */
export const discountTypes = { amount: 1, percent: 2 } as const
/** It holds between two times, or for some days from taking it. */
export const validityTypes = { times: 1, days: 2 } as const

/** What a coupon takes off, from which goods, and until when. */
export interface CouponOffer {
  id: number
  name: string
  description: string
  /** From which amount on it counts. */
  usePrice: number
  discountType: (typeof discountTypes)[keyof typeof discountTypes]
  discountPrice: number
  /** What is left to be paid. */
  discountPercent: number
  productScope: OfferScope
  /** Ids of goods or of categories, as the scope says. */
  productScopeValues: number[]
  validityType: (typeof validityTypes)[keyof typeof validityTypes]
  /** In days. */
  fixedEndTerm: number
  validStartTime: number
  validEndTime: number
}
/** A coupon that people may take. */
export interface CouponTemplate extends CouponOffer {
  canTake: boolean
}

export const couponStatus = { unused: 1, used: 2, expired: 3 } as const
/** One that somebody has. */
export interface Coupon extends CouponOffer {
  status: number
}

export interface RewardRule {
  /** From which amount on it counts. */
  limit: number
  discountPrice: number
}
export interface RewardActivity {
  id: number
  title: string
  startTime: number
  endTime: number
  productScope: OfferScope
  /** Ids of goods or of categories, as the scope says. */
  productSpuIds: number[]
  rules: { description: string }[]
}

/** What a coupon takes off such an amount. */
export function couponOff(coupon: CouponOffer, amount: number) {
  if (amount < coupon.usePrice) return 0
  if (coupon.discountType === discountTypes.amount) return Math.min(coupon.discountPrice, amount)
  return amount - Math.round((amount * coupon.discountPercent) / 100)
}

/** Of several rules the one that takes off most. */
export const rewardOff = (rules: readonly RewardRule[], amount: number) =>
  Math.max(0, ...rules.filter(({ limit }) => amount >= limit).map(({ discountPrice }) => discountPrice))

type Off = Pick<CouponOffer, 'usePrice' | 'discountType' | 'discountPrice' | 'discountPercent'>
/** 85 percent are 8.5折. */
const offText = ({ discountType, discountPrice, discountPercent }: Off) =>
  discountType === discountTypes.amount ? `减${discountPrice / 100}元` : `打${discountPercent / 10}折`
export const couponText = (coupon: Off) => `满${coupon.usePrice / 100}元${offText(coupon)}`

/** Offers end at midnight: the last day on which one holds. */
export const lastDay = (endTime: number) => toDateString(new Date(endTime - 1))

export const rewardText = ({ limit, discountPrice }: RewardRule) => `满${limit / 100}元减${discountPrice / 100}元`
