// From what is chosen to what is paid: one price everywhere, and money that isn't made of nothing.
import { expect, test, vi } from 'vitest'
import type { Address } from '#core/address'
import { type PayOrder, payMinutes, type WalletRecharge } from '#core/payOrder'
import type { PickUpStore } from '#core/pickUpStore'
import type { Settlement } from '#core/settlement'
import type { Envelope, Paged } from '#core/value'
import { addresses } from '../modules/address'
import { startServer } from '../testing'
import { discounts } from './discounts'
import { points } from './ledgers'
import { orderOf, orders } from './orders'
import { newFolder, startShop } from './testing'

/**
 * Runs whole purchases against one shop that all but the last test share, and compares what buyers
 * are told with wallets, points and shelves afterwards. The clock is this variable: the shop gets
 * a function that reads it, so a test that adds to it moves time for every test after it, and time
 * never goes back. Amounts are in hundredths of a yuan. Each test makes its own buyers and
 * variants, which keeps their counts apart within the shared shop.
 */
let now = Date.parse('2027-01-31T04:00:00Z')
const { house, store, sell, shop, stockOf, buyer, work } = await startShop(() => now)
/**
 * Drops code and msg, so a refusal shows up only as data that doesn't match.
 */
const dataOf = async <T>(answer: Promise<Envelope<T>>) => (await answer).data

test('the settlement writes nothing, and the order costs what it said', async () => {
  const [ann, cup, pen] = [await buyer(100_000), sell('杯子', 3900, 5), sell('笔', 333, 10)]
  // The discount ends one second from now, but the clock stands still during this test, so it
  // holds for the settlement and for both orders.
  discounts.create(house(), { skuId: cup, price: 3000, endTime: now + 1000 })
  // An amount that doesn't divide evenly over the two lines, so the shares below have to be
  // rounded and still add up to 1001.
  points.book(ann.member(), { amount: 1001, title: '', event: 'gift' })
  const wish = { ...ann.wish([cup, 1], [pen, 2]), pointStatus: true }
  const settle = (changes: object) => ann.ask<Settlement>('POST /trade/order/settlement', { ...wish, ...changes })

  const { data } = await settle({})
  // 3900 + 2 × 333 = 4566 for the goods, less 900 for the discount is 3666, plus 800 freight is
  // 4466, less 1001 points is 3465. One point is worth one hundredth of a yuan.
  expect(data).toMatchObject({
    type: 0,
    items: [{ skuId: cup, spuName: '杯子', price: 3900, count: 1 }, { skuId: pen }],
    price: { totalPrice: 4566, discountPrice: 900, deliveryPrice: 800, pointPrice: 1001, payPrice: 3465 },
    promotions: [{ name: '限时折扣', price: 900 }],
    address: { id: ann.addressId },
    totalPoint: 1001,
    usePoint: 1001,
  })
  expect([stockOf(cup), points.of(ann.member()), orders.count(ann.member())]).toEqual([5, 1001, 0])

  // Without points, 3666 + 800 = 4466 remains. Two cups come to 6000 and travel free, though only
  // 4999 is left to pay. One pen uses up just 333 of the 1001 points and leaves the freight of
  // 800.
  const cases: [object, object][] = [
    [{ pointStatus: false }, { deliveryPrice: 800, pointPrice: 0, payPrice: 4466 }],
    [{ items: [{ skuId: cup, count: 2 }] }, { deliveryPrice: 0, payPrice: 4999 }], // 60 yuan, before the points
    [{ deliveryType: 2 }, { deliveryPrice: 0, payPrice: 2665 }],
    [{ deliveryType: 0 }, { deliveryPrice: 0, payPrice: 2665 }],
    [{ items: [{ skuId: pen, count: 1 }] }, { pointPrice: 333, payPrice: 800 }], // they never pay for the freight
  ]
  for (const [changes, price] of cases)
    expect((await settle(changes)).data.price, JSON.stringify(changes)).toMatchObject(price)

  const made = await ann.write<{ id: number; payOrderId: number }>('POST /trade/order/create', wish)
  // The points are gone as soon as the order exists, before anything is paid.
  const { items, payPrice } = orderOf(ann.member(), made.data.id)
  expect([payPrice, points.of(ann.member())]).toEqual([3465, 0])
  // The points are split by what each line costs: 1001 × 3000 / 3666 gives 819 for the cup, and
  // 182 remain for the pens. That leaves 2181 and 484, together 2665; the 800 of freight belong to
  // neither line.
  expect(items.map(({ payPrice, pointPrice }) => [payPrice, pointPrice])).toEqual([
    [2181, 819],
    [484, 182],
  ])

  // each line gives back its own points, and the last one the freight
  await ann.pay(made.data.payOrderId)
  const ask = { orderItemId: items[0]!.id, way: 10, applyReason: '其他' }
  await ann.write('POST /trade/after-sale/create', ask)
  // The buyer isn't told the number of the request, so it is picked out of what the shop command
  // prints: the first S followed by digits.
  shop('agree', shop().match(/S\d+/)![0])
  expect([ann.money(), points.of(ann.member())]).toEqual([100_000 - 3465 + 2181, 819])
  // Closing refunds the line that is left: 484 and the freight of 800 fill the wallet up again,
  // and 182 points join the 819.
  shop('close', orders.get(ann.member(), made.data.id).no)
  expect([ann.money(), points.of(ann.member())]).toEqual([100_000, 1001])
  const again = await ann.write<{ id: number }>('POST /trade/order/create', wish)
  // This order was never paid, so the points are all that cancelling has to return.
  await ann.write(`DELETE /trade/order/cancel?id=${again.data.id}`)
  expect(points.of(ann.member())).toBe(1001)
})

test('it refuses what can’t be had so, and takes the address that was asked for, else the usual one', async () => {
  const [ann, eve] = [await buyer(), await buyer()]
  const [shelf, cup] = [sell('置物架', 19_900, 5, [2]), sell('杯子', 100, 0)]
  const settle = (body: object) => ann.ask<Settlement>('POST /trade/order/settlement', body)
  expect((await settle(ann.wish([shelf, 1]))).msg).toBe('“置物架”不支持这种配送方式')
  expect((await settle(ann.wish([cup, 1]))).msg).toBe('“杯子”库存不足')

  const fetched = { items: [{ skuId: shelf, count: 1 }], deliveryType: 2 }
  const address = async (addressId?: number) => (await settle({ ...fetched, addressId })).data.address?.id
  // A foreign address isn't refused but passed over. Ann has no usual one yet, so nothing is left
  // to fall back on.
  expect([await address(), await address(ann.addressId), await address(eve.addressId)]).toEqual([
    undefined,
    ann.addressId,
    undefined,
  ])
  addresses.update(ann.member(), ann.addressId, { defaultStatus: true })
  expect([await address(), await address(eve.addressId)]).toEqual([ann.addressId, ann.addressId])
})

test('of several addresses one is the usual one, and stands first', async () => {
  const { ask, addressId: first } = await buyer()
  const where = { name: '小红', mobile: '13900000000', areaName: '北京市 北京市 海淀区', detailAddress: '二号' }
  const { data: second } = await ask<number>('POST /member/address/create', { ...where, defaultStatus: true })
  const { data: third } = await ask<number>('POST /member/address/create', { ...where, defaultStatus: true })
  const list = async () =>
    (await dataOf(ask<Address[]>('GET /member/address/list'))).map(({ id, defaultStatus }) => [id, defaultStatus])
  // Each new usual address takes the mark from the one before it; the others follow with the
  // newest first.
  expect(await list()).toEqual([
    [third, true],
    [second, false],
    [first, false],
  ])
  await ask('PUT /member/address/update', { id: first, defaultStatus: true })
  await ask(`DELETE /member/address/delete?id=${second}`)
  expect(await list()).toEqual([
    [first, true],
    [third, false],
  ])
  const { msg } = await ask('POST /member/address/create', { ...where, mobile: '1' })
  expect(msg).not.toBe('')
})

test('stores tell how far they are only where somebody says where he is', async () => {
  const { ask } = await buyer()
  const find = (query = '') => dataOf(ask<PickUpStore[]>(`GET /trade/delivery/pick-up-store/list${query}`))
  expect((await find()).map(({ distance }) => distance)).toEqual([undefined, undefined, undefined, undefined])
  // These are the very coordinates of 海淀店 in the assortment, hence a distance of exactly 0.
  const near = await find('?latitude=39.9592&longitude=116.2985')
  expect(near[0]).toMatchObject({ name: '海淀店', distance: 0 })
  expect(near[1]!.distance).toBeGreaterThan(1000)
  expect((await ask(`GET /trade/delivery/pick-up-store/get?id=${store}`)).data).toMatchObject({ name: '一号店' })
})

test('a recharge is paid from elsewhere, and only then counts and stands in the log', async () => {
  const [ann, eve] = [await buyer(20_000), await buyer()]
  const recharge = async (body: object) =>
    (await ann.write<{ payOrderId: number }>('POST /pay/wallet-recharge/create', body)).data.payOrderId
  // whoever types what a package costs gets that package
  const [paid, unpaid] = [await recharge({ payPrice: 10_000 }), await recharge({ payPrice: 29 })]
  const get = (ask: typeof ann.ask, id: number) => dataOf(ask<PayOrder | null>(`GET /pay/order/get?id=${id}&sync=true`))
  const { appId, no, ...rest } = (await get(ann.ask, paid))!
  expect(rest).toMatchObject({ status: 0, price: 10_000, expireTime: now + payMinutes * 60_000 })
  expect(await dataOf(ann.ask(`GET /pay/order/get?no=${no}`))).toMatchObject({ id: paid })
  // Somebody else's payment and one that doesn't exist get the same answer, so nobody learns which
  // numbers are taken.
  expect([await get(eve.ask, paid), await get(ann.ask, 0)]).toEqual([null, null])
  expect((await ann.ask(`GET /pay/channel/get-enable-code-list?appId=${appId}`)).data).toEqual(['mock'])
  // Without a channel, pay draws on the wallet. A recharge can't be paid from there: with 500
  // added to every 10,000, a balance could feed itself.
  expect((await ann.pay(paid)).msg).toBe('不支持这种支付方式')

  await ann.pay(paid, 'mock')
  // 20,000 + 10,000 + the bonus of 500.
  expect(await dataOf(ann.ask('GET /pay/wallet/get'))).toEqual({ balance: 30_500 })
  expect(await dataOf(ann.ask<Paged<WalletRecharge>>('GET /pay/wallet-recharge/page?pageNo=1&pageSize=5'))).toEqual({
    list: [expect.objectContaining({ payPrice: 10_000, bonusPrice: 500, payOrderChannelOrderNo: no, payTime: now })],
    total: 1,
  })
  now += payMinutes * 60_000
  // The clock now stands exactly at expireTime, and that already counts as too late for the unpaid
  // one.
  expect([(await get(ann.ask, paid))?.status, (await get(ann.ask, unpaid))?.status]).toEqual([10, 30])
})

test('unpaid orders empty no shelf: the rest leaves it when it is paid for, or the payment is refused', async () => {
  const [ann, eve] = [await buyer(100_000), await buyer(100_000)]
  const cup = sell('杯子', 100, 60)
  const wanted = await eve.order([cup, 30], [cup, 25])
  await eve.order([cup, 10])
  // She asks for 65 in two orders, yet only 20 of the 60 leave the shelf.
  expect(stockOf(cup)).toBe(40) // in how many orders, too
  await ann.pay((await ann.order([cup, 30])).payOrderId)
  expect(stockOf(cup)).toBe(10)
  // She needs 55 and has 20 set aside; the 10 on the shelf don't close the gap. The refusal costs
  // her neither money nor what is set aside, which returns only when she cancels.
  expect((await eve.pay(wanted.payOrderId)).msg).toBe('“杯子”库存不足')
  expect([eve.money(), stockOf(cup)]).toEqual([100_000, 10])
  await eve.write(`DELETE /trade/order/cancel?id=${wanted.id}`)
  expect(stockOf(cup)).toBe(30)

  for (let i = 0; i < 2; i++) await eve.order([cup, 5])
  expect(stockOf(cup)).toBe(20)
  now += payMinutes * 60_000
  // Moving the clock isn't enough here: work carries out what has fallen due, and the lapsed
  // orders give back their 10.
  await work()
  const late = await eve.order([cup, 5])
  expect(stockOf(cup)).toBe(30) // she has let three lapse
  await eve.pay(late.payOrderId)
  expect(stockOf(cup)).toBe(25)
  shop('close', orders.get(eve.member(), late.id).no)
  expect(stockOf(cup)).toBe(30)
})

test('all unpaid orders together hold half of a variant at most', async () => {
  const cup = sell('杯子', 100, 41)
  const made: [Awaited<ReturnType<typeof buyer>>, { payOrderId: number }][] = []
  for (const count of [15, 15, 15]) {
    const who = await buyer(10_000)
    made.push([who, await who.order([cup, count])])
  }
  // The three want 45, but half of 41 is 20.5, so 20 are set aside and 21 stay for whoever pays
  // first.
  expect(stockOf(cup)).toBe(21)
  const ann = await buyer(10_000)
  expect((await ann.pay((await ann.order([cup, 20])).payOrderId)).code).toBe(0)
  expect(stockOf(cup)).toBe(1)
  const replies: number[] = []
  // Paid one after another, as the order decides: of the 21 pieces left, the first takes 15, and
  // the remaining 6 are too few for either of the others.
  for (const [who, { payOrderId }] of made) replies.push((await who.pay(payOrderId)).code)
  expect(replies).toEqual([0, 400, 400]) // what the first one held is his
})

test('two devices pay at once: one of them is told that it is paid', async () => {
  const ann = await buyer(10_000)
  const { payOrderId } = await ann.order([sell('杯子', 2500, 5), 1])
  const replies = await Promise.all([ann.pay(payOrderId), ann.pay(payOrderId, 'mock')])
  expect(replies.map(({ code, msg }) => msg || code)).toEqual([0, '该订单已支付'])
  // 2500 and 800 freight were taken once, from the wallet; had the simulated payment won, all
  // 10,000 would still be there.
  expect(ann.money()).toBe(6700)
})

test('a setting ends simulated payment, but not where somebody has paid so', async () => {
  const serve = (dataDir: string, simulatedPayment: boolean) =>
    startServer({ dataDir, clock: () => now, simulatedPayment })
  const [strict, used] = [await serve(newFolder(), false), newFolder()]
  const isTold = async ({ call }: typeof strict) =>
    JSON.stringify(await call('GET /promotion/diy-page/get?id=1')).includes('示例商店：付款是模拟的，商品不会真的寄出')
  const payWithout = async ({ person }: typeof strict) => {
    const ask = await person()
    // The route can serve as change-id because each new person calls each of the two routes just
    // once.
    const write = (route: string, body: object) => ask<{ payOrderId: number }>(route, body, { 'change-id': route })
    const { data } = await write('POST /pay/wallet-recharge/create', { packageId: 1 })
    const { code } = await write('POST /pay/order/submit', { id: data.payOrderId, channelCode: 'mock' })
    await ask('DELETE /member/user/delete', { password: '1234' }) // others may have earned by it
    return code === 0
  }
  expect([await isTold(strict), await payWithout(strict)]).toEqual([false, false])
  const first = await serve(used, true)
  expect([await isTold(first), await payWithout(first)]).toEqual([true, true])
  // Closed first, since the next server opens the same folder.
  await first.app.close()
  // Must be in place before the server starts, as the warning comes during the start.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const second = await serve(used, false)
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('付款仍是模拟的'))
  // The account that paid is deleted by now, and still the folder counts as one where somebody has
  // paid so.
  expect([await isTold(second), await payWithout(second)]).toEqual([true, true])
})
