// What somebody sees and does after he has ordered.
import { expect, test } from 'vitest'
import type { AfterSale, AfterSaleLog } from '#core/afterSale'
import type { ExpressTrack } from '#core/delivery'
import type { ProductComment } from '#core/goods'
import type { MembersOrder } from '#core/order'
import type { Paged } from '#core/value'
import { hold } from '../shop/events'
import { startShop } from '../shop/testing'

/**
 * The clock stands still at this moment, so that a time the shop notes can be compared exactly, as
 * `replyTime` is below.
 */
const now = Date.parse('2027-01-31T20:00:00Z')
/**
 * One shop serves the whole file. Each test makes its own buyers, so that a list of orders holds
 * nothing from another test.
 */
const { sell, shop, buyer } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

const detail = async ({ ask }: Buyer, id: number) =>
  (await ask<MembersOrder>(`GET /trade/order/get-detail?id=${id}`)).data
/**
 * `filter` is glued to the end of the query as it is, so it has to begin with '&'.
 */
async function ordersOf({ ask }: Buyer, filter = '') {
  const { list, total } = (await ask<Paged<MembersOrder>>(`GET /trade/order/page?pageNo=1&pageSize=5${filter}`)).data
  // With five to a page, this holds while a buyer has at most five orders that match. It checks
  // that `total` counts what the filter lets through, not what the buyer has altogether.
  expect(list).toHaveLength(total)
  return list.map(({ id }) => id)
}
/**
 * The order is read again after the payment, so what comes back already shows it as paid.
 */
async function bought(ann: Buyer, ...items: Parameters<Buyer['order']>) {
  const { id, payOrderId } = await ann.order(...items)
  await ann.pay(payOrderId)
  return detail(ann, id)
}
/**
 * What is returned was read before the parcel left, so its status is still that of a paid order.
 * Use its id, number and lines, and ask again for anything that changes later.
 */
async function received(ann: Buyer, ...items: Parameters<Buyer['order']>) {
  const order = await bought(ann, ...items)
  shop('ship', order.no, '中通', 'ZT1')
  await ann.write(`PUT /trade/order/receive?id=${order.id}`)
  return order
}

test('orders are found by how far they are, and a parcel by where it was', async () => {
  const [ann, eve] = [await buyer(50_000), await buyer()]
  const [cup, pen] = [sell('杯子', 2500, 9), sell('笔', 300, 9)]
  const unpaid = await ann.order([cup, 1])
  const paid = await bought(ann, [cup, 2], [pen, 3])
  const done = await received(ann, [pen, 1])
  // Pieces are counted, not lines: 2 cups and 3 pens make 5.
  expect(paid).toMatchObject({ productCount: 5, payStatus: true, payChannelName: '余额支付', status: 10 })
  expect((await detail(ann, unpaid.id)).payStatus).toBe(false)
  // The latest order comes first, whatever became of it.
  expect(await ordersOf(ann)).toEqual([done.id, paid.id, unpaid.id])
  expect(await ordersOf(ann, '&status=0')).toEqual([unpaid.id])
  // Two filters together: completed, and still waiting for comments.
  expect(await ordersOf(ann, '&status=30&commentStatus=false')).toEqual([done.id])

  shop('track', done.no, '已到', '上海')
  shop('track', done.no, '派送中')
  const tracks = `GET /trade/order/get-express-track-list?id=${done.id}`
  // The latest step comes first, and a place, where one was given, follows the text after a space.
  expect((await ann.ask<ExpressTrack[]>(tracks)).data.map(({ content }) => content)).toEqual(['派送中', '已到 上海'])

  // An order that is paid but not yet received can't be deleted; a completed one can.
  expect((await ann.ask(`DELETE /trade/order/delete?id=${paid.id}`)).code).not.toBe(0)
  expect((await ann.ask(`DELETE /trade/order/delete?id=${done.id}`)).code).toBe(0)
  expect(await ordersOf(ann)).toEqual([paid.id, unpaid.id])
  // A deleted order is refused just like one that never existed. The id is the message of the
  // assertion, to tell which of the two failed.
  for (const id of [done.id, 999])
    expect((await ann.ask(`GET /trade/order/get-detail?id=${id}`)).code, `${id}`).not.toBe(0)

  expect(await ordersOf(eve)).toEqual([])
  expect((await eve.ask(`GET /trade/order/get-detail?id=${paid.id}`)).code).not.toBe(0)
  // No refusal here, unlike the detail above: tracks are looked up among the asker's own, and
  // there are none.
  expect((await eve.ask(tracks)).data).toEqual([])
})

test('each line of a completed order gets one comment, and the shop replies', async () => {
  const [ann, eve] = [await buyer(50_000), await buyer()]
  const [cup, pen, cap] = [sell('杯子', 2500, 9), sell('笔', 300, 9), sell('帽子', 300, 9)]
  // This order is paid but not received, so its line can't be commented on yet.
  const [ours] = (await bought(ann, [cup, 1])).items
  const { id, items } = await received(ann, [cup, 1], [pen, 1], [cap, 1])
  const said = { descriptionScores: 5, benefitScores: 2, content: '好用', picUrls: ['https://x.example/spy.png'] }
  // `more` is spread last, so it can replace a score as well as add a field.
  const comment = (buyer: Buyer, orderItemId: number, more = {}) =>
    buyer.ask('POST /trade/order/create-item-comment', { ...said, orderItemId, ...more })

  expect((await comment(ann, ours!.id)).msg).toBe('确认收货后才能评价')
  expect((await comment(eve, items[0]!.id)).code).not.toBe(0)
  // Scores end at 5. The refused attempt leaves nothing behind, or the next comment on the same
  // line would fail.
  expect((await comment(ann, items[0]!.id, { descriptionScores: 6 })).code).not.toBe(0)
  expect((await comment(ann, items[0]!.id)).code).toBe(0)
  expect((await comment(ann, items[0]!.id)).msg).toBe('这件商品已评价或已退款')
  // The second line gets no comment but a request for a refund, the other way in which a line is
  // done with.
  const { data: request } = await ann.write<number>('POST /trade/after-sale/create', {
    ...{ orderItemId: items[1]!.id, way: 10, applyReason: '其他' },
  })
  expect((await comment(ann, items[2]!.id, { anonymous: true })).code).toBe(0)
  // Two of three lines have comments, and the refund of the third isn't agreed yet, so the order
  // still counts as not commented.
  expect(await detail(ann, id)).toMatchObject({ commentStatus: false })
  shop('agree', (await ann.ask<AfterSale>(`GET /trade/after-sale/get?id=${request}`)).data.no, '确认')
  // With the refund agreed nothing is left to comment on, which completes the order. The empty
  // objects match any line; they are there because the length of the array is compared too.
  expect(await detail(ann, id)).toMatchObject({ commentStatus: true, items: [{ commentStatus: true }, {}, {}] })
  expect(await ordersOf(ann, '&status=30&commentStatus=false')).toEqual([])

  const about = () => eve.ask<Paged<ProductComment>>(`GET /product/comment/page?spuId=${items[0]!.spuId}`)
  const [first] = (await about()).data.list
  // Scores of 5 and 2 average 3.5, which is shown as 4. The picture's address that was sent isn't
  // among what others see.
  expect(first).toMatchObject({ scores: 4, content: '好用', picUrls: [], replyTime: 0 })
  expect(shop('comments')).toContain(`${first!.id}  4 星  杯子  好用`)
  // The words of a reply arrive as separate arguments and are joined by a space.
  shop('reply', String(first!.id), '谢谢', '惠顾')
  expect((await about()).data.list[0]).toMatchObject({ replyContent: '谢谢 惠顾', replyTime: now })
})

test('whoever may send something back is told where to, and both sides’ steps are noted', async () => {
  const ann = await buyer(50_000)
  const { items } = await received(ann, [sell('杯子', 2500, 9), 1])
  // Way 20 sends the goods back as well, so agreeing brings the request to status 20 and not to
  // its end.
  const apply = { orderItemId: items[0]!.id, way: 20, applyReason: '质量问题' }
  const { data: id } = await ann.write<number>('POST /trade/after-sale/create', apply)
  const request = async () => (await ann.ask<AfterSale>(`GET /trade/after-sale/get?id=${id}`)).data
  // The address has to be known before the shop agrees, since it is written into the request and
  // its log at that step.
  shop('returns-to', '小王', '13900000000', '上海市静安区三号')
  shop('agree', (await request()).no)
  expect(await request()).toMatchObject({ status: 20, returnAddress: '小王 13900000000 上海市静安区三号' })
  const logs = (await ann.ask<AfterSaleLog[]>(`GET /trade/after-sale-log/list?afterSaleId=${id}`)).data
  // Newest first: the shop's consent stands before the buyer's application.
  expect(logs.map(({ content }) => content)).toEqual([
    '商家同意退货，请寄到：小王 13900000000 上海市静安区三号',
    '买家申请退款退货：质量问题',
  ])
  const found = async (statuses: string) =>
    (await ann.ask<Paged<AfterSale>>(`GET /trade/after-sale/page?pageNo=1&statuses=${statuses}`)).data.total
  // An empty list of statuses filters nothing, and several are separated by commas. The request
  // has status 20, so it is found by the first two calls and not by '10'.
  expect([await found(''), await found('20,30,40'), await found('10')]).toEqual([1, 1, 0])
})

test('a line that a feature keeps from being refunded says why', async () => {
  const ann = await buyer(50_000)
  const { id } = await bought(ann, [sell('杯子', 2500, 9), 1])
  // The reason is asked for whenever the order is read, so it shows on an order made before the
  // hold.
  hold('test', () => '待成团')
  expect((await detail(ann, id)).items[0]!.status_text).toBe('待成团')
  // Holding again under the same name replaces the earlier function. This one gives no reason, so
  // the line loses its text, and nothing stays held for whatever runs later.
  hold('test', () => undefined)
  expect((await detail(ann, id)).items[0]).not.toHaveProperty('status_text')
})
