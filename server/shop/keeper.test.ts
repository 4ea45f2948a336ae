// The shopkeeper, who has nothing but `npm run shop`: what he is told before he decides, and how he mends what he mistyped.
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import type { AfterSale } from '#core/afterSale'
import type { NotificationItem } from '#core/notification'
import type { MembersOrder } from '#core/order'
import { files, uploadAt } from '../files'
import { skus, spus } from '../modules/spu'
import { discounts } from './discounts'
import { points } from './ledgers'
import { orderOf, orders } from './orders'
import { startShop } from './testing'

const now = Date.parse('2027-01-31T04:00:00Z')
/**
 * One shop serves all the tests here, and what an earlier one left stays in it. Look for an order
 * or a request by its number, never by its place in the list.
 */
const { house, sell, shop, stockOf, buyer } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

async function buy(who: Buyer, asked: object) {
  const { data } = await who.write<{ id: number; payOrderId: number }>('POST /trade/order/create', asked)
  // Where nothing is left to pay there is no payment to make, and the order is read as it stands.
  if (data.payOrderId) await who.pay(data.payOrderId)
  return orderOf(who.member(), data.id)
}
/** Asks for the money of an order's first line, and answers the request's number. */
async function askBack(who: Buyer, { items }: { items: { id: number }[] }, way = 10, applyPicUrls: string[] = []) {
  // With way 10, agreeing pays the money back at once; with 20 it waits until the shop calls
  // `restock`.
  const body = { orderItemId: items[0]!.id, way, applyReason: '其他', applyPicUrls }
  const { data: id } = await who.write<number>('POST /trade/after-sale/create', body)
  return (await who.ask<AfterSale & { no: string }>(`GET /trade/after-sale/get?id=${id}`)).data
}

test('he sees what a refund is about, and money for what its buyer keeps goes out only when he is sure', async () => {
  const ann = await buyer(50_000)
  const cup = sell('杯子', 2500, 9)
  const [kept, sent, early] = [
    await buy(ann, ann.wish([cup, 1])),
    await buy(ann, ann.wish([cup, 1])),
    await buy(ann, ann.wish([cup, 1])),
  ]
  // Leaves the three orders in three states: received, on its way, and not yet shipped. Each makes
  // `agree` or `restock` ask for something else.
  for (const { no } of [kept, sent]) shop('ship', no, '顺丰', 'SF1')
  await ann.write(`PUT /trade/order/receive?id=${kept.id}`)
  const money = ann.money()

  const picture = '/api/infra/file/abc.png'
  // Only the row is made and no picture is written, as the link is built from the address alone.
  files.create(ann.member(), { address: picture, size: 1 })
  const first = await askBack(ann, kept, 10, [picture])
  const lineOf = (no: string) =>
    shop()
      .split('\n')
      .find(line => line.includes(no))
  expect(lineOf(first.no)).toContain(`订单 ${kept.no} 买家已收到`)
  expect(lineOf(first.no)).toContain(pathToFileURL(uploadAt(house().db.dataDir, picture)).href)
  shop('site', 'https://shop.example/app/')
  // The address begins with a slash, so it replaces the site's path: `/app/` is not in the link.
  expect(lineOf(first.no)).toContain(`https://shop.example${picture}`)
  expect(() => shop('site', 'shop')).toThrow('http')
  expect(() => shop('agree', first.no)).toThrow('确认')
  expect(() => shop('agree', first.no, '好的')).toThrow('确认')
  // Neither refusal above moved any money.
  expect(ann.money()).toBe(money)
  expect(shop('agree', first.no, '确认')).toContain('已退款 ¥25.00')

  const second = await askBack(ann, sent, 20)
  expect(lineOf(second.no)).toContain('已寄出')
  shop('agree', second.no)
  // The buyer hasn't told of sending the goods back, so here, too, the word has to be added.
  expect(() => shop('restock', second.no)).toThrow('还没有寄回')
  expect(shop('restock', second.no, '确认')).toContain('已退款 ¥25.00')

  const third = await askBack(ann, early)
  expect(lineOf(third.no)).toContain('商品还在店里')
  expect(shop('agree', third.no)).toContain('已退款 ¥33.00') // with the freight
  // The first two refunds are 2500 without freight, the third is 3300 with it. Of 9 cups 3 were
  // sold, and 2 came back: the restocked one and the one never shipped. The buyer keeps the first,
  // so 8 are left.
  expect([ann.money(), stockOf(cup)]).toEqual([money + 2500 + 2500 + 3300, 8])
})

test('points that paid are named, and closing names what goes back now', async () => {
  const ann = await buyer(10_000)
  points.book(ann.member(), { amount: 5000, title: '', event: 'gift' })
  const [cup, pen] = [sell('杯子', 2500, 9), sell('笔', 4000, 9)]
  const order = await buy(ann, { ...ann.wish([cup, 1], [pen, 1]), pointStatus: true })
  const request = await askBack(ann, order)
  // Goods for 6500 were paid with 5000 points and 1500 fen. The cup is 2500 of that, so its share
  // is 1923 points and 577 fen, rounded, which make 2500 together.
  expect(request).toMatchObject({ refundPrice: 577, refundPoint: 1923 })
  expect(shop('agree', request.no)).toContain('已退款 ¥5.77、1923 积分')
  // Only the rest goes back now: 1500 - 577 = 923 fen and 5000 - 1923 = 3077 points.
  expect(shop('close', order.no)).toContain('这次退回 ¥9.23、3077 积分')
  const unpaid = await ann.order([cup, 1])
  expect(shop('close', orders.get(ann.member(), unpaid.id).no)).toContain('买家还没有付款')
})

test('a mistyped tracking number, and a mistyped price, leave nothing behind', async () => {
  const ann = await buyer(10_000)
  const cup = sell('杯子', 2690, 9)
  const { id, no } = await buy(ann, ann.wish([cup, 1]))
  expect(() => shop('reship', no, '中通', 'ZT2')).toThrow('还没有发货')
  shop('ship', no, '顺丰', 'SF1')
  expect(() => shop('ship', no, '中通', 'ZT2')).toThrow('reship')
  shop('reship', no, '中通', 'ZT2')
  // The status stays that of a shipped order; only carrier and number are replaced.
  expect((await ann.ask<MembersOrder>(`GET /trade/order/get-detail?id=${id}`)).data).toMatchObject({
    ...{ status: 20, logisticsName: '中通快递', logisticsNo: 'ZT2' },
  })

  expect(shop('price', String(cup), '2690')).not.toContain('另有价格')
  // The mistyped 2690 yuan had lifted the struck-through price with it, and lowering the price
  // doesn't bring that down. The answer has to say so, and a further value sets it right.
  expect(shop('price', String(cup), '26.90')).toContain('划线价 ¥2690.00')
  expect(() => shop('price', String(cup), '26.90', '20')).toThrow('划线价不能低于价格')
  discounts.create(house(), { skuId: cup, price: 2000, endTime: now + 1000 })
  // The discount is named because buyers pay its 20.00 and not the 26.90 just set.
  expect(shop('price', String(cup), '26.90', '29')).toMatch(/另有价格.*\n折扣\d+ {2}杯子 .*¥20\.00/)
  const { spuId } = skus.get(house(), cup)
  expect(spus.get(house(), spuId)).toMatchObject({ price: 2690, marketPrice: 2900 })
})

test('an answer stands in the notification centre, on its reader’s own clock; an empty one is refused', async () => {
  const ann = await buyer()
  const content = JSON.stringify({ text: '在吗' })
  await ann.write('POST /promotion/kefu-message/send', { contentType: 1, content })
  // Eight hours behind UTC at that time of year, so 04:00 becomes 20:00 of the day before.
  const there = { 'time-zone': 'America/Los_Angeles' }
  const notices = async () =>
    (await ann.ask<NotificationItem[]>('GET /tallora/notification/unread', undefined, there)).data
  expect(await notices()).toEqual([])
  const chat = shop().match(/(\d+) {2}\S* {2}.*在吗/)![1]!
  // No words, an empty one and mere blanks are all refused; otherwise the words are joined with a
  // space.
  for (const empty of [[], [''], [' ', '']]) expect(() => shop('answer', chat, ...empty)).toThrow('用法')
  shop('answer', chat, '在的，', '请说')
  expect(await notices()).toMatchObject([
    { type: 'SERVICE', title: '客服回复了你', content: '在的， 请说', createTime: '2027-01-30T20:00:00' },
  ])
})
