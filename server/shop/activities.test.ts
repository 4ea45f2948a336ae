// Goods at a price of their own: in a group, for an hour, or for points.
import { expect, test } from 'vitest'
import {
  type CombinationRecord,
  type CombinationRecordDetail,
  type CombinationRecordSummary,
  groupStatus,
} from '#core/combination'
import type { PromotionActivity, SettlementProduct } from '#core/goods'
import { type MembersOrder, orderStatusHint } from '#core/order'
import type { PointActivity } from '#core/pointActivity'
import type { SeckillActivity } from '#core/seckill'
import type { Settlement } from '#core/settlement'
import type { Paged } from '#core/value'
import { sql } from '../database'
import { skus, spus } from '../modules/spu'
import { combinations } from './combinations'
import { discounts } from './discounts'
import { points } from './ledgers'
import { orderOf } from './orders'
import { pointActivities } from './pointGoods'
import { seckills, slots } from './seckills'
import { startShop } from './testing'

/**
 * Times are in milliseconds and money in hundredths of a yuan, so 10_000 is 100 yuan.
 */
const hour = 3_600_000
const ten = Date.parse('2027-01-31T10:00:00+08:00')
/**
 * The clock of the whole shop. `startShop` gets a function that reads it, so an assignment here
 * takes effect at once. The tests share one shop, so a test that moves the clock sets it back to
 * `ten` at its end; otherwise the next one would start outside the flash sale's slot.
 */
let now = ten
const { house, store, sell, shop, stockOf, buyer, work } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

const spuOf = (skuId: number) => skus.get(house(), skuId).spuId
/**
 * Asks what an order would cost without making one. The whole reply is handed back, since many
 * tests compare the refusal in `msg`.
 */
const settle = async (who: Buyer, asked: object) =>
  (await who.ask<Settlement>('POST /trade/order/settlement', asked)) as { code: number; msg: string; data: Settlement }
/**
 * Makes an order and leaves it unpaid, which the tests need for orders that compete for a place or
 * for stock. A refusal fails the test here and not somewhere later.
 */
async function make(who: Buyer, asked: object) {
  const reply = await who.write<{ id: number; payOrderId: number }>('POST /trade/order/create', asked)
  expect(reply.msg).toBe('')
  return reply.data
}
/**
 * Makes an order and pays for it. An order that costs nothing has 0 as its `payOrderId` and is
 * done without a payment, so that step is skipped.
 */
async function buy(who: Buyer, asked: object) {
  const made = await make(who, asked)
  if (made.payOrderId) expect((await who.pay(made.payOrderId)).msg).toBe('')
  return made.id
}

/** A bag that costs 100 yuan, and 60 in a group. */
function groupBuy(userSize: number) {
  // A new bag with 50 in stock at each call, so that what one test buys doesn't change the numbers
  // another one expects.
  const bag = sell('双肩包', 10_000, 50)
  const combinationActivityId = combinations.create(house(), {
    ...{ name: '双肩包团', spuId: spuOf(bag), userSize, startTime: now - hour, endTime: now + 2 * hour },
    products: [{ skuId: bag, combinationPrice: 6000 }],
  })
  // Without `combinationHeadId`, or with 0, the order opens a group of its own; with the id of a
  // group it joins that one.
  const wish = (who: Buyer, combinationHeadId?: number) => ({
    ...who.wish([bag, 1]),
    ...{ combinationActivityId, combinationHeadId },
  })
  return { bag, combinationActivityId, wish }
}
/**
 * The answer depends on who asks: `orderId` is the asker's own order in the group, and is absent
 * for somebody who isn't in it.
 */
const detailOf = async (who: Buyer, id: number) =>
  (await who.ask<CombinationRecordDetail>(`GET /promotion/combination-record/get-detail?id=${id}`)).data
const orderSeenBy = async (who: Buyer, id: number) =>
  (await who.ask<MembersOrder>(`GET /trade/order/get-detail?id=${id}`)).data

test('a group is complete when enough have paid, and only then anything is sent', async () => {
  const [ann, bob, carl] = [await buyer(50_000), await buyer(50_000), await buyer(50_000)]
  const { bag, combinationActivityId, wish } = groupBuy(2)
  shop('price', String(bag), '100', '130')
  // This discount is for buying alone. The card of the activity has to show its 5000 for
  // comparison, not the 100 or 130 yuan set just before, while the group's price stays 6000.
  discounts.create(house(), { skuId: bag, price: 5000, endTime: now + hour })
  const cards = await ann.ask<Paged<{ id: number; marketPrice: number }>>('GET /promotion/combination-activity/page')
  expect(cards.data.list.find(({ id }) => id === combinationActivityId)?.marketPrice).toBe(5000) // alone, now
  // Ann has points and asks to use them below, yet none are taken: 10_000 less 4000 is the 6000
  // she pays, with neither points nor the discount on top.
  points.book(ann.member(), { amount: 900, title: '', event: 'gift' })
  const { data } = await settle(ann, { ...wish(ann), pointStatus: true })
  expect(data).toMatchObject({ type: 3, usePoint: 0, promotions: [{ name: '活动优惠', price: 4000 }] })
  expect(data.price).toMatchObject({ totalPrice: 10_000, discountPrice: 4000, pointPrice: 0, payPrice: 6000 })

  const first = await buy(ann, wish(ann))
  const { combinationRecordId: group, items } = await orderSeenBy(ann, first)
  // Paid, but one of two: until the group is complete the order can't be returned or shipped, and
  // it isn't in the shop's list either.
  expect(items[0]!.status_text).toBe('待成团')
  const after = { orderItemId: items[0]!.id, way: 10, applyReason: '其他' }
  expect((await ann.write('POST /trade/after-sale/create', after)).msg).toBe('待成团')
  const { no } = orderOf(ann.member(), first)
  expect(() => shop('ship', no, '顺丰', 'SF1')).toThrow('待成团')
  expect(shop()).not.toContain(no)
  const heads = `GET /promotion/combination-record/get-head-list?activityId=${combinationActivityId}&status=0&count=10`
  expect((await carl.ask<CombinationRecord[]>(heads)).data).toMatchObject([{ id: group, userSize: 2, userCount: 1 }])

  // both are about to pay for the last place
  const [bobs, carls] = [await make(bob, wish(bob, group)), await make(carl, wish(carl, group))]
  // A second order of the same person in one group would fill it with nobody new.
  expect((await settle(ann, wish(ann, group))).msg).toBe('你已经在这个团里了')
  // Unpaid orders hold stock too: 50 less ann's paid bag and the two that bob and carl have only
  // ordered.
  expect(stockOf(bag)).toBe(47)
  // Payment decides who gets the last place, not the order in which the orders were made. Bob's
  // completes the group, and that closes carl's order and puts his bag back, 47 to 48.
  expect((await bob.pay(bobs.payOrderId)).code).toBe(0)
  const lost = await orderSeenBy(carl, carls.id)
  expect([lost.status, orderStatusHint(lost), stockOf(bag)]).toEqual([40, '该团已满员，订单已关闭', 48])
  // The payment that was already begun must be refused as well, or carl would pay for a closed
  // order. His balance shows that nothing was taken.
  expect((await carl.pay(carls.payOrderId)).msg).toBe('该团已满员')
  expect(carl.money()).toBe(50_000)
  for (const way of ['settlement', 'create'])
    expect((await carl.write(`POST /trade/order/${way}`, wish(carl, group))).msg).toBe('该团已满员')

  // `userCount` includes the one who opened the group, `memberRecords` doesn't: two people, one
  // record.
  expect(await detailOf(bob, group)).toMatchObject({
    headRecord: { status: groupStatus.complete, userCount: 2 },
    memberRecords: [{ avatar: '' }],
    orderId: bobs.id,
  })
  expect((await detailOf(carl, group)).orderId).toBeUndefined()
  expect((await orderSeenBy(ann, first)).items[0]!.status_text).toBeUndefined()
  expect(shop()).toContain(no)
  expect(shop('ship', orderOf(bob.member(), bobs.id).no, '顺丰', 'SF2')).toContain('已发货')
  const mine = async (status = '') =>
    (await bob.ask<Paged<CombinationRecord>>(`GET /promotion/combination-record/page?pageNo=1&status=${status}`)).data
  // Status 1 is a complete group and 0 one that still waits; an empty status doesn't filter.
  expect(await mine('1')).toMatchObject({ total: 1, list: [{ id: group, orderId: bobs.id, status: 1 }] })
  expect([(await mine()).total, (await mine('0')).total]).toEqual([1, 0])
})

test('a group that nobody joins is refunded once; who leaves frees his place, and the group goes on', async () => {
  const [ann, bob, dora] = [await buyer(9000), await buyer(9000), await buyer(9000)]
  const { bag, wish } = groupBuy(3)
  // Dora's group stays at one person. It is the one that fails at the end, next to ann's, which
  // loses its head and goes on.
  const { id, combinationRecordId: alone } = await orderSeenBy(dora, await buy(dora, wish(dora)))
  const group = (await orderSeenBy(ann, await buy(ann, wish(ann)))).combinationRecordId
  await buy(bob, wish(bob, group))
  expect(stockOf(bag)).toBe(47)
  // Ann opened the group, so her leaving must not break it up for bob, who has paid. He moves up
  // from member to head, hence one person and no member records.
  expect((await ann.write('DELETE /member/user/delete', { password: '1234' })).code).toBe(0)
  const { headRecord, memberRecords, orderId } = await detailOf(bob, group)
  expect([headRecord.userCount, headRecord.status, memberRecords.length]).toEqual([1, 0, 0])
  expect(orderId).toBeGreaterThan(0) // he leads it now

  now += 3 * hour // the activity is over, the group isn't
  const carl = await buyer(9000)
  // The activity ended two hours after `ten`, and it is now three. Nobody can open a group any
  // more, but the next lines let carl join and pay in one that is still open.
  expect((await settle(carl, wish(carl))).msg).toBe('活动不存在或已结束')
  const late = await make(carl, wish(carl, group))
  expect((await carl.pay(late.payOrderId)).code).toBe(0)
  // Now 24 hours after the groups were opened. Carl's joining at three hours hasn't prolonged his:
  // eve is refused although `work` hasn't run yet.
  now += 21 * hour
  const eve = await buyer(9000)
  expect((await settle(eve, wish(eve, group))).msg).toBe('该团已解散')
  // The second run finds the same failed groups and must not refund again; the balances would then
  // exceed the 9000 everybody began with. All bags are back too, ann's included.
  for (const _ of [1, 2]) await work()
  expect([bob.money(), carl.money(), dora.money(), stockOf(bag)]).toEqual([9000, 9000, 9000, 50])
  expect((await detailOf(eve, alone)).headRecord).toMatchObject({ status: groupStatus.failed, userCount: 1 })
  expect(orderStatusHint(orderOf(dora.member(), id))).toBe('拼团未成功，款项已退回')
  const told = sql`SELECT count(*) AS count FROM notification WHERE owner = ${dora.member().id}`
  expect(house().db.get(told)).toEqual({ count: 1 })
  const summary = await eve.ask<CombinationRecordSummary>('GET /promotion/combination-record/get-summary')
  expect(summary.data.avatars.length).toBe(summary.data.userCount)
  now = ten
})

test('a flash sale sells in its slot, from its own stock, so many to each; the next day anew', async () => {
  const [ann, bob] = [await buyer(90_000), await buyer(90_000)]
  const [cup, lid] = [sell('随行杯', 6900, 10), sell('盖子', 900, 10)]
  // A slot has times of day and no date, so the sale comes round daily.
  const configId = slots.create(house(), { startTime: '10:00', endTime: '12:00' })
  // At most 2 in one order and 3 to one person, out of 5 set aside from the 10 cups in stock.
  const seckillActivityId = seckills.create(house(), {
    ...{ name: '随行杯秒杀', spuId: spuOf(cup), configId, singleLimitCount: 2, totalLimitCount: 3 },
    products: [{ skuId: cup, seckillPrice: 4000, stock: 5, sold: 0 }],
  })
  const wish = (who: Buyer, count: number, skuId = cup) => ({ ...who.wish([skuId, count]), seckillActivityId })
  const look = async (who = ann) =>
    (await who.ask<SeckillActivity>(`GET /promotion/seckill-activity/get-detail?id=${seckillActivityId}`)).data
  const tips = async () =>
    (await ann.ask<PromotionActivity[]>(`GET /promotion/activity/list-by-spu-id?spuId=${spuOf(cup)}`)).data

  // One millisecond before the slot opens; at exactly 10:00 it is open.
  now = ten - 1
  expect([(await settle(ann, wish(ann, 1))).msg, await tips()]).toEqual(['现在不是秒杀时间', []])
  now = ten
  expect(await tips()).toMatchObject([{ id: seckillActivityId, type: 1 }])
  const refused: [object, string][] = [
    [wish(ann, 3), '每单限购 2 件'],
    [wish(ann, 1, lid), '该规格不参加活动'],
    [{ ...wish(ann, 1), items: [...wish(ann, 1).items, { skuId: lid, count: 1 }] }, '活动商品请单独购买'],
  ]
  for (const [asked, why] of refused) expect((await settle(ann, asked)).msg).toBe(why)

  await buy(ann, wish(ann, 2))
  // Two bought and two more make four, above three. Bob meets the same limit below with an order
  // he hasn't paid, so unpaid ones count.
  expect((await settle(ann, wish(ann, 2))).msg).toBe('每人限购 3 件')
  const bobs = await make(bob, wish(bob, 2))
  // Ann's two are paid, which leaves 3. Bob's unpaid order for two holds no more than half of
  // these, rounded down to 1, so 2 are shown as free.
  expect(await look()).toMatchObject({ stock: 2, totalStock: 5, startTime: ten, endTime: ten + 2 * hour })
  expect((await settle(bob, wish(bob, 2))).msg).toBe('每人限购 3 件')
  // Cancelling gives back what the order held and what it counted towards bob's limit, so he can
  // order two again.
  await bob.write(`DELETE /trade/order/cancel?id=${bobs.id}`)
  expect([(await look()).stock, stockOf(cup)]).toEqual([3, 8])
  await buy(bob, wish(bob, 2))
  const carl = await buyer()
  expect((await settle(carl, wish(carl, 2))).msg).toBe('活动库存只剩 1 件')

  // The end of the slot is already outside it. What is shown from now on is tomorrow's sale, with
  // its full stock of 5.
  now = ten + 2 * hour
  const dora = await buyer()
  expect(await look(dora)).toMatchObject({ stock: 5, startTime: ten + 24 * hour })
  expect((await settle(dora, wish(dora, 1))).msg).toBe('现在不是秒杀时间')
  now = ten + 24 * hour
  const eve = await buyer()
  expect((await settle(eve, wish(eve, 2))).data.price).toMatchObject({ payPrice: 8000 })
  now = ten
})

test('unpaid orders together hold half of what an activity has of its own at most', async () => {
  const cup = sell('随行杯', 6900, 100)
  const configId = slots.create(house(), { startTime: '10:00', endTime: '12:00' })
  const products = [{ skuId: cup, seckillPrice: 4000, stock: 9, sold: 0 }]
  const id = seckills.create(house(), { name: '随行杯秒杀', spuId: spuOf(cup), configId, products })
  const made: [Buyer, { payOrderId: number }][] = []
  for (const count of [3, 3, 3, 1]) {
    const who = await buyer(90_000)
    made.push([who, await make(who, { ...who.wish([cup, count]), seckillActivityId: id })])
  }
  // Ten are ordered of nine, and all four orders are taken. Half of nine, rounded down, is 4: the
  // first order holds 3, the second 1, the other two nothing. The cup's own stock falls by these 4
  // as well.
  expect(stockOf(cup)).toBe(96)
  const replies: string[] = []
  // Paid from the last to the first. Five are free: the orders for 1 and 3 take four of them. The
  // second order holds 1 and needs 2 more, but 1 is left, so it is refused. The first still has
  // its 3.
  for (const [who, { payOrderId }] of made.reverse()) replies.push((await who.pay(payOrderId)).msg)
  expect(replies).toEqual(['', '', '活动库存只剩 1 件', '']) // what the first one held is his
})

test('points buy goods, alone free of charge, and come back with the order', async () => {
  const ann = await buyer(5000)
  const [plant, pen] = [sell('小绿植', 1900, 9), sell('钢笔', 4900, 9)]
  points.book(ann.member(), { amount: 250, title: '', event: 'gift' })
  const offer = (skuId: number, point: number, price: number) =>
    pointActivities.create(house(), {
      ...{ name: '兑换', spuId: spuOf(skuId), startTime: now, endTime: now + hour, singleLimitCount: 2 },
      products: [{ skuId, point, price, stock: 3, sold: 0, count: 0 }],
    })
  const wish = (skuId: number, count: number, pointActivityId: number) => ({
    ...ann.wish([skuId, count]),
    ...{ pointActivityId, pointStatus: true },
  })
  const [free, paid] = [offer(plant, 100, 0), offer(pen, 50, 900)]
  const { data } = await settle(ann, wish(plant, 2, free))
  // Two plants at 100 points each. With nothing to pay in money, delivery is free as well.
  expect(data).toMatchObject({ type: 4, totalPoint: 250, usePoint: 200, price: { payPrice: 0, deliveryPrice: 0 } })
  const done = await make(ann, wish(plant, 2, free))
  // There was nothing to pay, so the order is done at once and the 200 points are already gone.
  expect([done.payOrderId, points.of(ann.member())]).toEqual([0, 50])
  expect((await settle(ann, wish(plant, 1, free))).msg).toBe('积分不足，需要 100 积分')

  await buy(ann, wish(pen, 1, paid)) // and 8 yuan for the parcel
  // 5000 less 900 for the pen and 800 for delivery; the last 50 points went with it.
  expect([ann.money(), points.of(ann.member())]).toEqual([3300, 0])
  shop('close', orderOf(ann.member(), done.id).no)
  // Closing the plants' order returns its 200 points, and its two pieces to the activity, whose
  // stock is 3 again. The pen's 50 points stay spent.
  expect(points.of(ann.member())).toBe(200)
  const look = async () =>
    (await ann.ask<PointActivity | undefined>(`GET /promotion/point-activity/get-detail?id=${free}`)).data
  expect(await look()).toMatchObject({ point: 100, price: 0, stock: 3 })
  // The last millisecond of the activity still counts; at `endTime` itself it is over.
  now += hour - 1
  expect(await look()).not.toBeNull()
  now++
  expect([await look(), (await settle(ann, wish(plant, 1, free))).msg]).toEqual([null, '活动不存在或已结束'])
  now = ten
})

test('whenever somebody comes, years later too, there is something in each activity of the shop', async () => {
  const ann = await buyer()
  // The same hour, then nine days on in the afternoon, then about two years on in the night, so
  // that neither the date nor the time of day may leave a page empty.
  for (const later of [0, 9 * 24 * hour + 5 * hour, 700 * 24 * hour + 15 * hour]) {
    now = ten + later
    // The list must have exactly two entries, as many as the page asks for.
    for (const kind of ['combination', 'point'])
      expect(
        (await ann.ask<Paged<object>>(`GET /promotion/${kind}-activity/page?pageNo=1&pageSize=2`)).data,
      ).toMatchObject({ list: [{ unitName: '件' }, {}] })
    for (const { id: configId } of slots.find(house()).slice(0, 5)) {
      const { data } = await ann.ask<Paged<object>>(
        `GET /promotion/seckill-activity/page?configId=${configId}&pageNo=1`,
      )
      expect(data.total).toBeGreaterThan(0)
    }
    const { id: spuId } = spus.first(house(), { name: '雾面陶瓷马克杯' })!
    const discounted = `GET /trade/order/settlement-product?spuIds=${spuId}`
    expect((await ann.ask<SettlementProduct[]>(discounted)).data[0]!.skus).toHaveLength(6)
  }
  now = ten
})

test('who fetches what he bought in a group has his code once that is complete', async () => {
  const [ann, bob] = [await buyer(20_000), await buyer(20_000)]
  const { wish } = groupBuy(2)
  const fetched = { deliveryType: 2, pickUpStoreId: store, receiverName: '小明', receiverMobile: '13800000000' }
  const id = await buy(ann, { ...wish(ann), ...fetched })
  // The code is read in both places that show it, the order itself and the list, so that neither
  // gives it away too early.
  const code = async () => {
    const { list } = (await ann.ask<Paged<MembersOrder>>('GET /trade/order/page?pageNo=1')).data
    return [(await orderSeenBy(ann, id)).pickUpVerifyCode, list[0]!.pickUpVerifyCode]
  }
  expect(await code()).toEqual(['', ''])
  const { combinationRecordId, activityId } = await orderSeenBy(ann, id)
  const heads = `GET /promotion/combination-record/get-head-list?activityId=${activityId}&status=0`
  const orderIn = async (who: Buyer) => (await who.ask<CombinationRecord[]>(heads)).data[0]?.orderId
  // Both see the same open group, but the order's id is told only to ann, whose order it is.
  expect([await orderIn(ann), await orderIn(bob)]).toEqual([id, undefined])
  await buy(bob, wish(bob, combinationRecordId))
  const [known] = await code()
  expect(known).toMatch(/^\d{10}$/)
  expect(shop('hand-over', known!)).toContain('已交付')

  // whoever was about to join a group that breaks up is told so, too
  const alone = await orderSeenBy(bob, await buy(bob, wish(bob, 0)))
  const late = await make(ann, wish(ann, alone.combinationRecordId))
  // Bob was alone in that group, so closing his order breaks it up, and ann's unpaid order for it
  // is closed with the reason.
  shop('close', alone.no)
  expect(await orderSeenBy(ann, late.id)).toMatchObject({ status: 40, closeReason: '该团已解散' })
  const three = groupBuy(3)
  const open = (await orderSeenBy(bob, await buy(bob, three.wish(bob)))).combinationRecordId
  // An unpaid order doesn't make ann a member yet, so she can make a second one for the same
  // group. Paying that one closes this one, or she could take two of the three places.
  const twice = await make(ann, three.wish(ann, open))
  await buy(ann, three.wish(ann, open))
  expect(await orderSeenBy(ann, twice.id)).toMatchObject({ status: 40, closeReason: '你已经在这个团里了' })
})

test('what the shop ends is over, also when its time comes round, until it is taken up again', async () => {
  const [ann, bob] = [await buyer(90_000), await buyer(90_000)]
  const { bag, combinationActivityId, wish } = groupBuy(2)
  combinations.update(house(), combinationActivityId, { isRenewed: true })
  const times = { startTime: now, endTime: now + hour, isRenewed: true }
  discounts.create(house(), { skuId: bag, price: 9000, ...times })
  // One list serves both activities below: the exchange takes `price`, the flash sale
  // `seckillPrice`. With 0 points anybody can exchange.
  const products = [{ skuId: bag, point: 0, price: 700, stock: 3, sold: 0, count: 0, seckillPrice: 800 }]
  const spuId = spuOf(bag)
  const pointActivityId = pointActivities.create(house(), { name: '兑换', spuId, products, ...times })
  // Open all day, so that the clock alone never ends this sale.
  const configId = slots.create(house(), { startTime: '00:00', endTime: '24:00' })
  const seckillActivityId = seckills.create(house(), { name: '秒杀', spuId, configId, products })
  const group = (await orderSeenBy(ann, await buy(ann, wish(ann)))).combinationRecordId

  const one = ann.wish([bag, 1])
  // What bob or carl would get for the bag in four ways: alone, in a group, for points, in the
  // flash sale. An answer is the price, or the refusal if there is one.
  const answers = async (who: Buyer) => {
    const offers = [{}, { combinationActivityId }, { pointActivityId }, { seckillActivityId }]
    const settled = await Promise.all(offers.map(offer => settle(who, { ...one, addressId: 0, ...offer })))
    return settled.map(({ msg, data }) => msg || data.price.payPrice)
  }
  // The two small amounts have 800 for delivery on top; the 9000 and 6000 have none.
  const running = [9000, 6000, 700 + 800, 800 + 800]
  expect(await answers(bob)).toEqual(running)
  const offers = shop('offers').split(/\s+/)
  // The shop has offers from elsewhere too. The last of each kind in the list is taken as the one
  // made here.
  const all = ['折扣', '拼团', '积分', '秒杀'].map(
    kind => offers.filter(word => new RegExp(`^${kind}\\d`).test(word)).at(-1)!,
  )
  expect(shop('end', ...all)).toContain('还有 1 个团没有成团')
  const over = '活动不存在或已结束'
  expect(await answers(bob)).toEqual([10_000, over, over, over])
  expect(shop('price', String(bag), '100')).toMatch(/双肩包团 {2}已停.*¥60\.00/)
  // Ending the activity stops new groups, but ann has paid in hers, so bob can still complete it.
  await buy(bob, wish(bob, group))
  // Past the end of the three timed offers, when a renewed one would run again. Having been ended
  // by the shop must outweigh that, also after `work`.
  now += 5 * hour
  await work()
  const carl = await buyer()
  expect(await answers(carl)).toEqual([10_000, over, over, over])
  // Taking them up again makes them run from now, although the times they were given have passed.
  shop('resume', ...all)
  expect(await answers(carl)).toEqual(running)
  expect(() => shop('end', '拼团999')).toThrow('没有活动 拼团999')
  now = ten
})
