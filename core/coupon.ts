// What the shop takes off: coupons, and what it gives to whoever buys much. Amounts are whole fen.

/** A coupon that people may take. */
export interface CouponTemplate {
  id: number
  name: string
  /** From which amount on it counts. */
  usePrice: number
  /** 1 takes off `discountPrice`; any other leaves `discountPercent` of the price to be paid. */
  discountType: number
  discountPrice: number
  discountPercent: number
  canTake: boolean
}

export interface RewardActivity {
  id: number
  title?: string
  startTime?: number
  endTime?: number
  rules?: { description: string }[]
}

/** 85 percent are 8.5折. */
const couponOff = ({ discountType, discountPrice, discountPercent }: CouponTemplate) =>
  discountType === 1 ? `减${discountPrice / 100}元` : `打${discountPercent / 10}折`
export const couponText = (coupon: CouponTemplate) => `满${coupon.usePrice / 100}元${couponOff(coupon)}`
