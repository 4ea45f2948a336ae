// Money and goods on their way through the shop: each fen and each piece is somewhere, and only once.
import { expect, test } from 'vitest'
import { type AfterSale, afterSaleStatusHint } from '#core/afterSale'
import type { User } from '#core/session'
import { refuse } from '../refusal'
import { afterSales } from './afterSales'
import { hold, listen } from './events'
import { commission, points } from './ledgers'
import { orderOf, orders } from './orders'
import { payOrders } from './paying'
import { priceStep } from './prices'
import { startShop } from './testing'

const minute = 60_000
let now = Date.parse('2027-01-31T20:00:00Z') // already the first of February in the shop
/**
 * Server and shop read the time through this function, so a test moves both by changing now. The
 * tests share one shop and one clock, and each begins at the time where the last one left off.
 */
const { store, sell, stockOf, shop, work, buyer } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

/**
 * The amount asked for is far too high on purpose: the tests below expect the shop to work out its
 * own.
 */
const apply = (buyer: Buyer, orderItemId: number, way = 10, applyReason = '其他') =>
  buyer.write<number>('POST /trade/after-sale/create', { orderItemId, way, applyReason, refundPrice: 999_999 })

// The sum is 2500 for the cup, 600 for two pens and 800 freight: 3900 of 10000, which leaves 6100.
// When the pens come back, their 600 makes it 6700.
test('an order is paid, sent and kept, and one thing of it comes back', async () => {
  const [cup, pen] = [sell('杯子', 2500, 5), sell('笔', 300, 10)]
  const ann = await buyer(10_000)
  const { id, payOrderId } = await ann.order([cup, 1], [pen, 2])
  expect([stockOf(cup), stockOf(pen)]).toEqual([4, 8])
  expect(payOrders.get(ann.member(), payOrderId)).toMatchObject({ price: 3900, expireTime: now + 30 * minute })
  expect((await ann.pay(payOrderId)).code).toBe(0)
  expect(ann.money()).toBe(6100)

  const { no } = orders.get(ann.member(), id)
  // The number bears the shop's day, which is already a day ahead of the UTC date here.
  expect(no).toMatch(/^D20270201\d+$/)
  expect(shop()).toContain(no)
  shop('ship', no, '顺丰', 'SF', '123')
  shop('track', no, '包裹已到 上海')
  // The short name of the carrier is written out in full, and the words after it are joined to one
  // parcel number.
  expect(orders.get(ann.member(), id)).toMatchObject({ status: 20, logisticsName: '顺丰速运', logisticsNo: 'SF 123' })
  expect((await ann.write(`PUT /trade/order/receive?id=${id}`)).code).toBe(0)

  // The second line of the order, the pens, is to be sent back by parcel, hence 20 instead of the
  // usual 10.
  const { data: afterSale } = await apply(ann, orderOf(ann.member(), id).items[1]!.id, 20)
  const request = afterSales.get(ann.member(), afterSale)
  // Two pens at 300, not the 999999 that was asked for.
  expect(request).toMatchObject({ status: 10, refundPrice: 600 })
  shop('agree', request.no)
  await ann.write('PUT /trade/after-sale/delivery', { id: afterSale, logisticsId: 2, logisticsNo: 'ZT1' })
  shop('restock', request.no)
  expect(ann.money()).toBe(6700)
  // Both pens are for sale again, 8 and 2, while the cup stays sold.
  expect([stockOf(cup), stockOf(pen)]).toEqual([4, 10])
  expect(orderOf(ann.member(), id)).toMatchObject({
    ...{ status: 30, refundPrice: 600 },
    items: [{ afterSaleStatus: 0 }, { afterSaleStatus: 20, afterSaleId: afterSale }],
  })
  // The same parcel can't be taken back twice, or money and pens would be counted double.
  expect(() => shop('restock', request.no)).toThrow('售后状态已变')
})

test('nobody orders at a higher price than he has seen, in money or in points', async () => {
  const [ann, cup] = [await buyer(), sell('杯子', 2500, 5)]
  points.book(ann.member(), { amount: 4000, title: '签到', event: 'test' })
  const wish = { ...ann.wish([cup, 1]), pointStatus: true }
  const order = (seen: object) => ann.write('POST /trade/order/create', { ...wish, ...seen })
  // The shop's words take yuan, so this makes 3000 fen of the 2500 that she saw.
  shop('price', String(cup), '30')
  // Each round spoils one of the two amounts and leaves the other right, so that each is shown to
  // be checked by itself.
  for (const seen of [{ payPrice: 0 }, { pointPrice: 2500 }])
    expect((await order({ payPrice: 800, pointPrice: 3000, ...seen })).msg).toBe('价格有变化，请确认后再提交')
  // A refused order has taken neither a cup nor points.
  expect([stockOf(cup), points.of(ann.member())]).toEqual([5, 4000])
  shop('price', String(cup), '20')
  // The price has fallen below what she saw, and a change in her favour doesn't stop the order.
  expect((await order({ payPrice: 800, pointPrice: 3000 })).code).toBe(0)
})

// This buyer has no money in her wallet, so the order is paid through the mock channel.
test('what is fetched in the store takes the code, and only after it is paid', async () => {
  const ann = await buyer()
  const receiver = { deliveryType: 2, pickUpStoreId: store, receiverName: '小明', receiverMobile: '13800000000' }
  const body = { items: [{ skuId: sell('伞', 4000, 1), count: 1 }], ...receiver }
  const { data } = await ann.write<{ id: number; payOrderId: number }>('POST /trade/order/create', body)
  // Reads the order anew at each call, as the code appears only with the payment.
  const code = () => orders.get(ann.member(), data.id).pickUpVerifyCode
  expect(code()).toBe('')
  expect(() => shop('hand-over', code())).toThrow()
  await ann.pay(data.payOrderId, 'mock')
  expect(code()).toMatch(/^\d{10}$/)
  // An order that is fetched can't be sent, even when it is paid.
  expect(() => shop('ship', orders.get(ann.member(), data.id).no, '顺丰', '1')).toThrow('自提')
  shop('hand-over', code())
  expect(orders.get(ann.member(), data.id).status).toBe(30)
  // The code works once: the order is already finished.
  expect(() => shop('hand-over', code())).toThrow()
})

test('what costs nothing is paid at once, and gives no money back', async () => {
  const [ann, cup] = [await buyer(100), sell('杯子', 2500, 1)]
  const free = { deliveryType: 2, pickUpStoreId: store, receiverName: '小明', receiverMobile: '13800000000' }
  // Stands in for a coupon that takes off the whole price of each line. As the order is fetched,
  // no freight is added, and nothing is left to pay.
  priceStep('coupon', () => ({ lines }) => ({ lines: lines.map(line => ({ ...line, payPrice: 0 })) }))
  const { data } = await ann.write<{ id: number }>('POST /trade/order/create', { ...ann.wish([cup, 1]), ...free })
  // Takes the discount away again, or the orders of later tests would be free too.
  priceStep('coupon', () => undefined)
  expect(data).toEqual({ id: data.id, payOrderId: 0 })
  const { no, status, couponPrice } = orders.get(ann.member(), data.id)
  // The order counts as paid without any payment, and the whole price of 2500 is shown as the
  // coupon's part.
  expect([status, couponPrice]).toEqual([10, 2500])
  shop('close', no)
  // The cup comes back, but the wallet keeps its 100: the price before the discount isn't paid
  // out.
  expect([ann.money(), stockOf(cup)]).toEqual([100, 1])
})

test('a closed order gives back what its lines hadn’t given back yet, with the freight, and its goods', async () => {
  const [cup, pen] = [sell('杯子', 2500, 5), sell('笔', 300, 10)]
  const ann = await buyer(10_000)
  const { id, payOrderId } = await ann.order([cup, 1], [pen, 2])
  await ann.pay(payOrderId)
  const { no, items } = orderOf(ann.member(), id)
  const { data: first } = await apply(ann, items[0]!.id)
  // An open request holds up the parcel, and the order isn't listed as waiting to be sent either.
  expect(() => shop('ship', no, '顺丰', '1')).toThrow('买家正在申请退款')
  expect(shop()).not.toContain('待发货')
  const { data: second } = await apply(ann, items[1]!.id)
  // Asks the server each time, since the amount of an open request can change while it waits.
  const seen = async () => (await ann.ask<AfterSale>(`GET /trade/after-sale/get?id=${second}`)).data.refundPrice
  // While the cup's line is still open too, the pens are worth just their own 600.
  expect([await seen(), shop()]).toEqual([600, expect.stringContaining('¥6.00')])
  shop('agree', afterSales.get(ann.member(), first).no)
  // 10000 less 3900 is 6100, and the cup's 2500 makes 8600. The freight isn't in it yet.
  expect(ann.money()).toBe(8600)
  // The pens are the last line now, so the freight of 800 goes with them: 600 and 800 make 1400.
  expect([await seen(), shop()]).toEqual([1400, expect.stringContaining('¥14.00')]) // with the freight, now
  shop('close', no)
  // Closing pays out the remaining 1400, not the whole 3900 again, and so the wallet is back at
  // 10000.
  expect([ann.money(), stockOf(cup), stockOf(pen)]).toEqual([10_000, 5, 10])
  expect(orders.get(ann.member(), id)).toMatchObject({ status: 40, refundPrice: 3900 })
  // The request that was still open is settled by the closing, with the same 1400.
  expect(afterSales.get(ann.member(), second)).toMatchObject({ status: 50, refundPrice: 1400 })
  expect(() => shop('close', no)).toThrow()
})

test('a request that ends without a refund can be made again', async () => {
  const ann = await buyer(10_000)
  const { id, payOrderId } = await ann.order([sell('杯子', 2500, 5), 1])
  await ann.pay(payOrderId)
  const [item] = orderOf(ann.member(), id).items
  const { data: first } = await apply(ann, item!.id)
  // While one request for a line is open, a second one is turned down.
  expect((await apply(ann, item!.id)).msg).toBe('这件商品已经申请过售后')
  await ann.write(`DELETE /trade/after-sale/cancel?id=${first}`)
  const { data: second } = await apply(ann, item!.id)
  // The reason comes as two words and is joined again with a space, as the hint and the notice
  // below show.
  shop('refuse', afterSales.get(ann.member(), second).no, '已经', '打包')
  // The newest request comes first: 62 is the one that the shop refused, 61 the one that she
  // cancelled.
  expect(afterSales.find(ann.member()).map(({ status }) => status)).toEqual([62, 61])
  const { data: refused } = await ann.ask<AfterSale>(`GET /trade/after-sale/get?id=${second}`)
  expect(afterSaleStatusHint(refused)).toBe('商家拒绝了申请：已经 打包')
  const { data: notices } = await ann.ask<object[]>('GET /tallora/notification/list')
  expect(notices).toMatchObject([{ title: '退款申请被拒绝', content: '“杯子”：已经 打包' }])
  expect((await apply(ann, item!.id)).code).toBe(0)
})

test('an order without payment gives its goods back after half an hour, and can’t be paid from then on', async () => {
  const cup = sell('杯子', 2500, 2)
  const ann = await buyer(10_000)
  const { id, payOrderId } = await ann.order([cup, 2])
  now += 30 * minute
  // Claims that the request was made ten minutes after the order, when it could still be paid. The
  // payment is refused all the same.
  const early = { 'made-at': String(now - 20 * minute) }
  expect((await ann.write('POST /pay/order/submit', { id: payOrderId, channelCode: 'wallet' }, early)).msg).toBe(
    '支付已过期',
  )
  expect(stockOf(cup)).toBe(1)
  // The minute's work closes the order whose time is up, and puts its goods back.
  await work()
  expect([stockOf(cup), orders.get(ann.member(), id).status]).toEqual([2, 40])
  // A second run finds the order closed already and must not put the cups back again.
  await work()
  expect(stockOf(cup)).toBe(2)
})

test('who closes his account gives back what the shop hasn’t sent, and features hear of it', async () => {
  const cup = sell('杯子', 2500, 9)
  const ann = await buyer(10_000)
  // Three orders of 1, 2 and 3 cups: the first will be paid and sent, the second just paid, and
  // the third stays unpaid.
  const [sent, paid] = [await ann.order([cup, 1]), await ann.order([cup, 2]), await ann.order([cup, 3])]
  await ann.pay(sent.payOrderId)
  await ann.pay(paid.payOrderId)
  shop('ship', orders.get(ann.member(), sent.id).no, '顺丰', '1')
  const heard: unknown[] = []
  // Notes a refund as a pair and a closed order as the count of its first line, so that the list
  // shows what was heard and in which order.
  listen('test', {
    itemRefunded: (_member, { id }, _item, amount) => heard.push([id, amount]),
    orderClosed: (_member, { items }) => heard.push(items[0]!.count),
  })
  expect((await ann.ask('DELETE /member/user/delete', { password: '1234' })).code).toBe(0)
  listen('test', {})
  // Of 9 cups only the one that was sent stays away. The unpaid order closes first, without a
  // refund. For the paid one 5800 is heard, two cups and the freight, and then its closing.
  expect([stockOf(cup), heard]).toEqual([8, [3, [paid.id, 5800], 2]])
})

test('a feature can refuse a payment, and keep an order together until it is ready', async () => {
  const ann = await buyer(10_000)
  const { id, payOrderId } = await ann.order([sell('杯子', 2500, 9), 1])
  // The listener refuses in the middle of the payment, which has to be undone as a whole: the
  // money stays and the order is still unpaid.
  listen('test', { orderPaid: () => refuse('拼团已满') })
  expect((await ann.pay(payOrderId)).msg).toBe('拼团已满')
  expect([ann.money(), orders.get(ann.member(), id).status]).toEqual([10_000, 0])
  listen('test', {})
  // The failed try has used up nothing, so the same payment goes through now.
  await ann.pay(payOrderId)

  let why: string | undefined = '待成团'
  // The reason is asked for at each attempt, so the variable can lift the hold later without
  // another call.
  hold('test', () => why)
  const { no, items } = orderOf(ann.member(), id)
  expect(() => shop('ship', no, '顺丰', '1')).toThrow('待成团')
  expect((await apply(ann, items[0]!.id)).msg).toBe('待成团')
  // A held order can neither be sent nor get a request, but the shop can still close it.
  shop('close', no)
  // The hold stays in place for the whole file, so it has to answer nothing from here on.
  why = undefined
  expect(ann.money()).toBe(10_000)
})

test('a ledger holds each event once, counts what is frozen later, and only commission can be owed', async () => {
  const ann = await buyer()
  const entry = { title: '', event: 'a' }
  // These points count a minute from now: until then they are neither shown nor can they be spent.
  points.book(ann.member(), { ...entry, amount: 10, countsFrom: now + minute })
  expect((await ann.ask<User>('GET /member/user/get')).data.point).toBe(0)
  expect(() => points.book(ann.member(), { ...entry, event: 'b', amount: -1 })).toThrow('积分不足')
  now += minute
  expect((await ann.ask<User>('GET /member/user/get')).data.point).toBe(10)
  // The same event a second time is stopped by the database, so nothing is credited twice.
  expect(() => points.book(ann.member(), { ...entry, amount: 10 })).toThrow('UNIQUE')
  expect(() => commission.book(ann.member(), { ...entry, amount: -5 })).toThrow('佣金不足')
  // The entry refused above has left nothing behind, so its event is still free. Marked as a debt,
  // it may take the ledger below zero.
  commission.book(ann.member(), { ...entry, amount: -5, isDebt: true })
  expect(commission.of(ann.member())).toBe(-5)
})

test('what was spent stays spent when the clock is put back', async () => {
  const ann = await buyer(5000)
  const { payOrderId } = await ann.order([sell('杯子', 2500, 9), 1])
  now += 10 * minute
  await ann.pay(payOrderId)
  // The clock now stands ten minutes before the order was made, yet 5000 less 3300 must still be
  // 1700.
  now -= 20 * minute
  expect(ann.money()).toBe(1700)
  // Brings the clock back to where this test found it.
  now += 10 * minute
})

test('a script gets nothing below its price', async () => {
  const [ann, eve] = [await buyer(10_000), await buyer(1000)]
  const cup = sell('杯子', 2500, 5)
  const order = { items: [{ skuId: cup, count: 1 }], deliveryType: 1, addressId: eve.addressId }
  const hers = await ann.order([cup, 1])
  await ann.pay(hers.payOrderId)
  const [item] = orderOf(ann.member(), hers.id).items
  // Her own order stays unpaid, as it costs 3300 and she has 1000.
  const mine = await eve.order([cup, 1])
  const { data: recharge } = await eve.write<{ payOrderId: number }>('POST /pay/wallet-recharge/create', {
    packageId: 2,
    payPrice: 1,
  })
  // The package sets the price, not the 1 that was sent along.
  expect(payOrders.get(eve.member(), recharge.payOrderId).price).toBe(10_000)

  const create = 'POST /trade/order/create'
  // Each entry is a route, a body and perhaps headers, wrong in some way: odd counts, one variant
  // twice for 4 pieces where 3 are left, somebody else's address, order or payment, a channel that
  // doesn't fit, or a top-up out of range.
  const tries: [string, unknown?, Record<string, string>?][] = [
    ...[-1, 0, 0.5, '1e9', null].map(
      count => [create, { ...order, items: [{ skuId: cup, count }] }] as [string, unknown],
    ),
    [create, { ...order, items: [] }],
    [
      create,
      {
        ...order,
        items: [
          { skuId: cup, count: 2 },
          { skuId: cup, count: 2 },
        ],
      },
    ],
    [create, { ...order, addressId: ann.addressId }],
    [create, { ...order, deliveryType: 0 }],
    [create, { ...order, deliveryType: 2, pickUpStoreId: store }],
    [create, order, { 'change-id': '' }],
    ['POST /pay/order/submit', { id: mine.payOrderId, channelCode: 'wallet' }],
    ['POST /pay/order/submit', { id: mine.payOrderId, channelCode: 'free' }],
    ['POST /pay/order/submit', { id: recharge.payOrderId, channelCode: 'wallet' }],
    ['POST /pay/order/submit', { id: hers.payOrderId, channelCode: 'mock' }],
    ['POST /pay/wallet-recharge/create', { payPrice: -5 }],
    ['POST /pay/wallet-recharge/create', { payPrice: 500_001 }],
    [`DELETE /trade/order/cancel?id=${hers.id}`],
    [`PUT /trade/order/receive?id=${hers.id}`],
    [`PUT /trade/order/receive?id=${mine.id}`],
    ['POST /trade/after-sale/create', { orderItemId: item!.id, way: 10, applyReason: '其他' }],
  ]
  // The message names route and body, so a failure tells which entry got through.
  for (const [route, body, headers] of tries)
    expect(await eve.write(route, body, headers), `${route} ${JSON.stringify(body)}`).not.toMatchObject({ code: 0 })
  // Nothing has moved: Ann paid 3300, and of 5 cups one is hers and one is held by the unpaid
  // order.
  expect([eve.money(), ann.money(), stockOf(cup)]).toEqual([1000, 6700, 3])

  // fields that aren't asked for are passed over, and a write that comes again counts once
  const again = { 'change-id': 'again' }
  // Everything after the order's own fields is made up, and the stored order below shows none of
  // it.
  const cheap = { ...order, totalPrice: 1, status: 10, createTime: 0, price: 0, discountPrice: 2499 }
  const { data } = await eve.write<{ id: number }>(create, cheap, again)
  // The same change-id gets the first answer again, and one cup is taken, not two.
  expect((await eve.write(create, cheap, again)).data).toEqual(data)
  expect(stockOf(cup)).toBe(2)
  expect(orders.get(eve.member(), data.id)).toMatchObject({ payPrice: 3300, status: 0, createTime: now })
})
