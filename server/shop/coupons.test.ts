// What lowers a price, and comes back with it: rewards, coupons and points.
import { expect, test } from 'vitest'
import { type Coupon, type CouponTemplate, offerScopes, type RewardActivity } from '#core/coupon'
import type { SettlementProduct } from '#core/goods'
import type { Settlement } from '#core/settlement'
import type { Paged } from '#core/value'
import { categories } from '../modules/category'
import { skus, spus } from '../modules/spu'
import { coupons, couponTemplates, shownCoupon, shownTemplate, takeCoupon } from './coupons'
import { points } from './ledgers'
import { orderOf, orders } from './orders'
import { rewards } from './rewards'
import { startShop } from './testing'

const day = 86_400_000
/**
 * The shop reads this clock through the function below, and the tests move it on by hand. It
 * starts at noon in +08:00. The second test goes on from where the first left it, a day later.
 */
let now = Date.parse('2027-01-31T04:00:00Z')
const { house, sell, shop, work, buyer } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

/**
 * The round began a day ago and ends in ten, so it lasts eleven days unless `values` say
 * otherwise.
 */
function offer(values: Parameters<typeof couponTemplates.create>[1] = {}) {
  const round = { stock: 10, pieces: 10, validStartTime: now - day, validEndTime: now + 10 * day }
  return couponTemplates.create(house(), { name: '券', discountPrice: 500, ...round, ...values })
}
const take = async ({ write }: Buyer, templateId: number) =>
  write<number>('POST /promotion/coupon/take', { templateId })
const own = async ({ ask }: Buyer, status: number) =>
  (await ask<Paged<Coupon>>(`GET /promotion/coupon/page?pageNo=1&pageSize=5&status=${status}`)).data.list
const settle = async ({ ask }: Buyer, wish: object) => ask<Settlement>('POST /trade/order/settlement', wish)

test('an order with a reward, a coupon and points adds up to the fen, and gives back what it took', async () => {
  const ann = await buyer(100_000)
  points.book(ann.member(), { amount: 207, title: '', event: 'gift' })
  const [pen, ink, cup] = [sell('笔', 3333, 9), sell('墨水', 1999, 9), sell('杯子', 2500, 9)]
  const [first, second] = [pen, ink].map(id => skus.get(house(), id).spuId) as [number, number]
  const parentId = categories.create(house(), { name: '文房' })
  // Just the pen goes into a child of the category that the reward names. So the reward counts 2 ×
  // 3333 = 6666, which reaches 6000 but not 9000, and takes 700. Had the whole 11165 counted, it
  // would take 1500.
  spus.update(house(), first, { categoryId: categories.create(house(), { name: '写字', parentId }) })
  const times = { startTime: now - day, endTime: now + day }
  const rules = [
    { limit: 3000, discountPrice: 100 },
    { limit: 6000, discountPrice: 700 },
    { limit: 9000, discountPrice: 1500 },
  ]
  const scope = { productScope: offerScopes.categories, productSpuIds: [parentId] }
  const reward = rewards.create(house(), { title: '满减', ...times, ...scope, rules })
  // 15 percent of the two kinds of goods, of which the reward has left 79.65
  const named = { productScope: offerScopes.goods, productScopeValues: [first, second] }
  // Pens and ink come to 8665, less 700 is 7965, so the threshold is met exactly. 15 percent of
  // that is 1194.75, rounded to 1195.
  const templateId = offer({ ...named, usePrice: 7965, discountType: 2, discountPercent: 85 })
  const { data: couponId } = await take(ann, templateId)
  const { data: general } = await take(ann, offer({ usePrice: 10_466 })) // a fen more than there is to pay

  const plain = ann.wish([pen, 2], [ink, 1], [cup, 1])
  const { data: before } = await settle(ann, plain)
  expect(before.coupons.map(({ id, match }) => [id, match])).toEqual([
    [couponId, true],
    [general, false],
  ])
  const wish = { ...plain, couponId, pointStatus: true }
  const { data } = await settle(ann, wish)
  // From 11165 go 700, 1195 and all 207 points, which leaves 9063.
  expect(data).toMatchObject({
    price: { totalPrice: 11_165, discountPrice: 700, couponPrice: 1195, pointPrice: 207, payPrice: 9063 },
    promotions: [{ name: '满减优惠', price: 700 }],
  })
  // The first falls short by a fen; the second is Ann's, and a coupon is looked up among the
  // buyer's own.
  expect((await settle(ann, { ...wish, couponId: general })).msg).toBe('这张优惠券不能用于这些商品')
  expect((await settle(await buyer(), { ...wish, couponId })).msg).toContain('请重新选择')

  const make = async () => (await ann.write<{ id: number; payOrderId: number }>('POST /trade/order/create', wish)).data
  const made = await make()
  const { items, payPrice } = orderOf(ann.member(), made.id)
  // What was taken off is spread over the items, and their shares must add up without a fen lost
  // to rounding.
  expect(items.reduce((sum, item) => sum + item.payPrice, 0)).toBe(payPrice)
  expect([payPrice, points.of(ann.member()), (await own(ann, 2)).length]).toEqual([9063, 0, 1])
  expect((await settle(ann, wish)).msg).toContain('请重新选择') // one coupon is for one order
  await ann.write(`DELETE /trade/order/cancel?id=${made.id}`)
  // Nothing was paid yet, so the money is as it was; the points are back, and both coupons are
  // unused.
  expect([points.of(ann.member()), (await own(ann, 1)).length, ann.money()]).toEqual([207, 2, 100_000])

  // The same wish goes through again, which shows that the coupon is free. This time it is paid,
  // so closing must bring back the money too.
  const again = await make()
  await ann.pay(again.payOrderId)
  shop('close', orders.get(ann.member(), again.id).no)
  expect([points.of(ann.member()), (await own(ann, 1)).length, ann.money()]).toEqual([207, 2, 100_000])

  const about = async () => {
    const asked = await ann.ask<SettlementProduct[]>(`GET /trade/order/settlement-product?spuIds=${first},${second}`)
    const { data } = await ann.ask<RewardActivity | null>(`GET /promotion/reward-activity/get?id=${reward}`)
    return [asked.data.map(each => each.rewardActivity?.id), data?.rules[1]?.description]
  }
  expect(await about()).toEqual([[reward, undefined], '满60元减7元'])
  // This lands on endTime exactly: that moment no longer belongs to the offer.
  now += day
  expect(await about()).toEqual([[undefined, undefined], undefined])
  rewards.update(house(), reward, { isRenewed: true }) // from the very moment in which the last one ended
  expect(await about()).toEqual([[reward, undefined], '满60元减7元'])
})

test('each member takes one a round, as long as there are any, and uses it in time', async () => {
  const [ann, eve] = [await buyer(), await buyer()]
  const few = offer({ stock: 1, pieces: 1, isRenewed: true })
  const days = offer({ validityType: 2, fixedEndTerm: 3 })
  expect((await take(ann, few)).code).toBe(0)
  // Ann took the last one, so both reasons hold for her; `takeCoupon` checks first whether she has
  // it. Eve hears that none are left.
  expect([(await take(ann, few)).msg, (await take(eve, few)).msg]).toEqual([
    '你已经领过这张优惠券',
    '优惠券已领完或已过期',
  ])
  expect((await take(ann, 999)).code).not.toBe(0)
  const listed = async ({ ask }: Buyer) => {
    const { data } = await ask<Paged<CouponTemplate>>('GET /promotion/coupon-template/page?pageNo=1&pageSize=50')
    return data.list.filter(({ id }) => id === few).map(({ canTake }) => canTake)
  }
  expect([await listed(ann), await listed(eve)]).toEqual([[false], []])

  const { data: couponId } = await take(ann, days)
  couponTemplates.update(house(), days, { discountPrice: 1 })
  const get = async (buyer: Buyer) => (await buyer.ask<Coupon | null>(`GET /promotion/coupon/get?id=${couponId}`)).data
  // The coupon is a copy and keeps 500 though the template now says 1. Taken on February 1, it is
  // good for three more days, so it ends as February 5 begins.
  expect(await get(ann)).toMatchObject({
    status: 1,
    discountPrice: 500,
    validEndTime: Date.parse('2027-02-05T00:00+08:00'),
  })
  expect(await get(eve)).toBeNull()
  now += 4 * day
  expect(shownCoupon(coupons.get(ann.member(), couponId), now).status).toBe(3)

  // the server was off for more than two rounds
  now += 24 * day
  const isLeft = (id: number) => shownTemplate(couponTemplates.get(house(), id), house(), ann.member()).canTake
  // The end has passed for both, and the renewal waits for `work`. `days` isn't renewed and stays
  // over.
  expect([isLeft(few), isLeft(days)]).toEqual([false, false])
  await work()
  expect([isLeft(few), isLeft(days)]).toEqual([true, false])
  // `few` was offered just before `days`, hence the last but one number.
  const no = shop('offers')
    .match(/优惠券\d+/g)!
    .at(-2)!
  shop('end', no)
  now += 3 * day
  await work()
  expect(isLeft(few)).toBe(false)
  shop('resume', no)
  await work()
  expect(isLeft(few)).toBe(true)
  // Ann can take one again, since her first dates from before this round began. That uses up its
  // single piece, so Eve is refused.
  takeCoupon(ann.member(), few)
  expect(() => takeCoupon(eve.member(), few)).toThrow('优惠券已领完或已过期')
})
