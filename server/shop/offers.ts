// The coupons and rewards that a shop begins with. They renew themselves.
import { type CouponOffer, discountTypes, offerScopes, validityTypes } from '#core/coupon'
import { categories } from '../modules/category'
import { spus } from '../modules/spu'
import type { Owner } from '../owner'
import { couponTemplates } from './coupons'
import { rewards } from './rewards'

const month = 30 * 86_400_000

export function openOffers(house: Owner) {
  // One coupon or one reward is enough to leave both alone, so a shop that removed only one kind
  // doesn't get it back.
  if (couponTemplates.first(house) || rewards.first(house)) return
  // Midnight at UTC+8 of the shop's current day, so the offers already hold when they are made.
  const start = Date.parse(`${house.today}T00:00+08:00`)
  const end = start + month
  const category = (name: string) => categories.find(house, { name }).map(({ id }) => id)
  // A name that isn't found is simply left out, so the list may be short or empty.
  const goods = (...names: string[]) => spus.find(house, { name: names }).map(({ id }) => id)

  const coupons: (Partial<CouponOffer> & { name: string })[] = [
    {
      name: '见面礼',
      description: '每人每月可领一张，全场商品都能用。',
      ...{ usePrice: 3000, discountPrice: 500 },
      ...{ validityType: validityTypes.days, fixedEndTerm: 7 },
    },
    {
      name: '全场八五折',
      description: '折扣按活动优惠后的商品金额计算，不含运费。',
      ...{ usePrice: 20_000, discountType: discountTypes.percent, discountPercent: 85 },
    },
    {
      name: '杯子专享券',
      ...{ usePrice: 6000, discountPrice: 800 },
      ...{ productScope: offerScopes.goods, productScopeValues: goods('雾面陶瓷马克杯', '双层玻璃随行杯') },
    },
    {
      name: '厨房好物券',
      ...{ usePrice: 10_000, discountPrice: 1500 },
      ...{ productScope: offerScopes.categories, productScopeValues: category('厨房') },
    },
  ]
  for (const coupon of coupons) {
    // Only an empty list is skipped. A coupon for all goods has no list at all, so its length is
    // `undefined` and it passes.
    if (coupon.productScopeValues?.length === 0) continue // the shop no longer sells it
    const pieces = { stock: 1000, pieces: 1000, isRenewed: true }
    couponTemplates.create(house, { ...coupon, ...pieces, validStartTime: start, validEndTime: end })
  }

  // These are the numbers of categories in spite of the field's name; `productScope` says how to
  // read them. Without such a category, no reward is made.
  const productSpuIds = category('文具')
  if (productSpuIds.length)
    rewards.create(house, {
      ...{ title: '文具满减', productScope: offerScopes.categories, productSpuIds },
      rules: [
        { limit: 9900, discountPrice: 1000 },
        { limit: 19_900, discountPrice: 3000 },
      ],
      ...{ startTime: start, endTime: end, isRenewed: true },
    })
}
