// Commission on its way: from whose order it comes, when it can be had, and where it goes.
import { expect, test, vi } from 'vitest'
import type { User } from '#core/session'
import type { Paged } from '#core/value'
import { sql } from '../database'
import { orderOf } from './orders'
import { startShop } from './testing'

/**
 * The mock asks for this at each call, so a test can switch to real payments and back while the
 * shop runs.
 */
let isSimulated = true
vi.mock('./simulated', async original => ({ ...(await original<object>()), isSimulated: () => isSimulated }))

const day = 86_400_000
/**
 * Noon in Shanghai. The clock stands still until wait moves it, so all that a test does in between
 * has the same time.
 */
let now = Date.parse('2027-02-01T04:00:00Z')
const { sell, shop, buyer, house } = await startShop(() => now)
type Buyer = Awaited<ReturnType<typeof buyer>>

/** Days go by, and everybody stays signed in. */
function wait(days: number) {
  now += days * day
  // A jump of a week would outlast the access tokens; each session is given a day from the new
  // time.
  house().db.run(sql`UPDATE session SET accessEnds = ${now + day}`)
}

const idOf = async ({ ask }: Buyer) => Number((await ask<User>('GET /member/user/get')).data.id)
/**
 * Takes a bare number too, for a referrer who doesn't exist.
 */
const bind = async (member: Buyer, referrer: Buyer | number) =>
  member.ask('PUT /trade/brokerage-user/bind', {
    bindUserId: typeof referrer === 'number' ? referrer : await idOf(referrer),
  })
const about = async ({ ask }: Buyer) =>
  (await ask<Record<string, number>>('GET /trade/brokerage-user/get-summary')).data
const page = async ({ ask }: Buyer, path: string, query = '') =>
  (await ask<Paged<Record<string, unknown>>>(`GET /trade/${path}?${query}`)).data

/** Buys, and answers the order. */
async function buy(member: Buyer, ...items: Parameters<Buyer['order']>) {
  // Commission comes with the payment, so the order is paid here before it is read back.
  const { id, payOrderId } = await member.order(...items)
  await member.pay(payOrderId)
  return orderOf(member.member(), id)
}
/** Gives back one line of an order, as the shop agrees to it. */
async function giveBack(member: Buyer, orderItemId: number) {
  const body = { orderItemId, way: 10, applyReason: '其他' }
  await member.write('POST /trade/after-sale/create', body)
  // Takes the first request number that the shop lists, so the one just made has to come first.
  const no = shop().match(/S\d{14,}/)![0]
  shop('agree', no)
}

test('whoever buys takes none of the room of those who earn by it: they can’t keep him from it', async () => {
  const [ann, bob] = [await buyer(), await buyer(10_000)]
  const id = await idOf(ann)
  await bind(bob, ann)
  // In SQLite total gives 0 where there are no rows, so the comparison holds for a member who has
  // stored nothing.
  const room = () => house().db.get(sql`SELECT total(bytes) AS bytes FROM room WHERE owner = ${id}`)
  const before = room()
  await buy(bob, [sell('笔', 555, 9), 1])
  // Makes sure that commission was written at all; otherwise an unchanged room would prove
  // nothing.
  expect((await about(ann)).frozenPrice).toBeGreaterThan(0)
  expect(room()).toEqual(before)
})

test('two who brought a buyer earn by what he paid for the goods; it settles after a week, and refunds take it back', async () => {
  const [ann, bob, cat] = [await buyer(), await buyer(), await buyer(10_000)]
  await bind(bob, ann)
  await bind(cat, bob)
  const { no, items } = await buy(cat, [sell('笔', 555, 9), 1], [sell('本', 100, 9), 1])
  // Bob brought the buyer and gets a tenth: 55 of 555 and 10 of 100, fractions of a fen dropped.
  expect(await about(bob)).toMatchObject({ brokeragePrice: 0, frozenPrice: 65, firstBrokerageUserCount: 1 })
  // Ann brought Bob and gets a twentieth: 27 and 5.
  expect(await about(ann)).toMatchObject({ frozenPrice: 32, secondBrokerageUserCount: 1, yesterdayPrice: 0 })
  const orders = () => page(bob, 'brokerage-record/page', 'bizType=1')
  expect(await orders()).toMatchObject({ total: 1, list: [{ bizId: no, price: 65, status: 0, statusName: '待结算' }] })

  await giveBack(cat, items[1]!.id)
  // Without the 100 fen line a tenth and a twentieth of 555 are left.
  expect([(await about(bob)).frozenPrice, (await about(ann)).frozenPrice]).toEqual([55, 27])
  const team = await page(bob, 'brokerage-user/child-summary-page', 'level=1')
  const all = await page(bob, 'brokerage-record/page')
  // Still one record, now of 55: a refund lowers the record of the order and adds none beside it.
  expect([team.list[0]!.brokeragePrice, all.total, all.list[0]!.price]).toEqual([55, 1, 55])
  wait(7)
  expect(await about(bob)).toMatchObject({ brokeragePrice: 55, frozenPrice: 0 })
  expect((await orders()).list[0]).toMatchObject({ status: 1 })
  // One fen more than he has. The whole 55 go through next, and type 1 puts them on his balance at
  // once.
  const half = await bob.write('POST /trade/brokerage-withdraw/create', { type: '1', price: 56 })
  expect(half.msg).toBe('可用佣金不足')
  expect((await bob.write('POST /trade/brokerage-withdraw/create', { type: '1', price: 55 })).code).toBe(0)
  expect([bob.money(), (await about(bob)).withdrawPrice]).toEqual([55, 55])

  await giveBack(cat, items[0]!.id)
  // The commission was already withdrawn when the last line is given back, so he owes it: 0 - 55.
  expect(await about(bob)).toMatchObject({ brokeragePrice: -55 })
  expect(await orders()).toMatchObject({ total: 1, list: [{ price: 0, status: 2, statusName: '已取消' }] })
  expect((await page(bob, 'brokerage-record/page', 'status=2')).total).toBe(1)
})

test('the first who brought somebody did so for good; it is never he himself or somebody of his team', async () => {
  const [ann, bob, cat] = [await buyer(), await buyer(), await buyer()]
  await bind(bob, ann)
  await bind(cat, bob)
  // Himself, somebody he brought, somebody brought by those, and nobody at all.
  for (const [member, referrer] of [
    [ann, ann],
    [ann, bob],
    [ann, cat],
    [ann, 999_999],
  ] as const)
    expect(await bind(member, referrer)).not.toMatchObject({ code: 0 })
  // Cat has Bob already. That is answered with false, and the counts below show that nothing
  // moved.
  expect((await bind(cat, ann)).data).toBe(false)
  expect(await about(ann)).toMatchObject({ firstBrokerageUserCount: 1, secondBrokerageUserCount: 1 })
})

test('the shop pays out or refuses what isn’t moved to the balance, and only where all payments were real', async () => {
  const [ann, bob] = [await buyer(), await buyer(1_000_000)]
  await bind(bob, ann)
  // A tenth of 300,000 is 30,000, the sum that the withdrawals below draw on.
  await buy(bob, [sell('床', 300_000, 9), 1])
  wait(7)
  const withdraw = (body: object) => ann.write<number>('POST /trade/brokerage-withdraw/create', body)
  const bank = {
    type: 2,
    price: 10_000,
    userAccount: '6222',
    userName: '安',
    bankName: '建设银行',
    bankAddress: '一号',
  }
  // While payments are simulated, commission can't leave for a bank account.
  expect((await withdraw(bank)).msg).toBe('暂不支持这种提现方式')

  isSimulated = false
  // A blank is as good as nothing, and 999 fen is one below the least amount.
  expect((await withdraw({ ...bank, bankAddress: ' ' })).msg).toBe('请填写开户地址')
  expect((await withdraw({ ...bank, price: 999 })).msg).toBe('最低提现金额 10.00 元')
  for (const odd of [{ type: 5 }, { price: -5 }, { price: 0.5 }, { type: 7 }])
    expect(await withdraw({ ...bank, ...odd })).not.toMatchObject({ code: 0 })
  await withdraw(bank)
  await withdraw({ ...bank, price: 5000 })
  // Both requests are taken off when they are made, before the shop decides: 30,000 - 10,000 -
  // 5,000.
  expect((await about(ann)).brokeragePrice).toBe(15_000)
  // The numbers rise with each request, so sorted downwards the later one, of 5,000, comes first.
  const [second, first] = shop()
    .match(/T\d{14,}/g)!
    .sort()
    .reverse()
  expect(shop('pay-out', first!)).toContain('¥100.00')
  shop('reject', second!, '账号', '不对')
  expect(() => shop('reject', first!, '账号不对')).toThrow('已经处理过')
  // The rejected 5,000 are back with her, and only the 10,000 paid out count as withdrawn.
  expect(await about(ann)).toMatchObject({ brokeragePrice: 20_000, withdrawPrice: 10_000 })
  const { list } = await page(ann, 'brokerage-withdraw/page')
  // The latest comes first. The reason was given as two words and is kept as one text.
  expect(list.map(({ typeName, status, whyRefused }) => [typeName, status, whyRefused])).toEqual([
    ['银行卡转账', 2, '账号 不对'],
    ['银行卡转账', 1, ''],
  ])
  // The tests share one shop and this switch, so it goes back to where it began.
  isSimulated = true
})

test('whoever has earned a hundred thousand times doesn’t keep others from buying', async () => {
  const [ann, bob] = [await buyer(), await buyer(10_000)]
  await bind(bob, ann)
  await buy(bob, [sell('杯子', 2500, 9), 1])
  const many = Array.from({ length: 100_000 }, (_, i) => i)
  // Copies the one row that Ann has just earned 100,000 times, each with its own event number.
  house().db.run(sql`INSERT INTO commission (owner, amount, event, countsFrom)
    SELECT owner, amount, value, countsFrom FROM commission JOIN ${many} WHERE owner = ${ann.member().id}`)
  // Status 10 is a paid order: the purchase, which adds to her commission once more, still goes
  // through.
  expect((await buy(bob, [sell('杯子', 2500, 9), 1])).status).toBe(10)
})

test('a barred member earns nothing more and gets nothing out', async () => {
  const [ann, bob] = [await buyer(), await buyer(10_000)]
  const { mobile } = (await ann.ask<User>('GET /member/user/get')).data
  await bind(bob, ann)
  await buy(bob, [sell('杯子', 2500, 9), 1])
  wait(7)
  shop('bar', mobile)
  // Bought while she is barred: the 250 below are from the first cup alone, and nothing is frozen.
  await buy(bob, [sell('杯子', 2500, 9), 1])
  expect((await ann.ask('GET /trade/brokerage-user/get')).data).toEqual({
    ...{ brokerageEnabled: false, brokeragePrice: 250, frozenPrice: 0 },
  })
  const moved = () => ann.write('POST /trade/brokerage-withdraw/create', { type: 1, price: 250 })
  expect((await moved()).msg).toBe('抱歉！您没有分销权限')
  shop('unbar', mobile)
  // The bar only held the money back; the same request succeeds once it is lifted.
  expect((await moved()).code).toBe(0)
})

test('a team is searched and sorted; rankings count a time and hide the names of strangers', async () => {
  // Takes the day that is ranked below well away from what the earlier tests earned in the same
  // shop.
  wait(30)
  const [ann, bob, cat, eve] = [await buyer(), await buyer(10_000), await buyer(10_000), await buyer(10_000)]
  for (const [member, nickname] of [
    [ann, '安安'],
    [bob, '大宝'],
    [cat, '小猫_'],
    [eve, '伊夫'],
  ] as const)
    await member.ask('PUT /member/user/update', { nickname })
  await bind(bob, ann)
  await bind(cat, ann)
  await bind(eve, bob)
  await buy(cat, [sell('杯子', 2500, 9), 1])
  await buy(eve, [sell('杯子', 3000, 9), 1])

  const names = async (member: Buyer, path: string, query: string) =>
    (await page(member, `brokerage-user/${path}`, query)).list.map(({ nickname }) => nickname)
  const team = (query: string) => names(ann, 'child-summary-page', query)
  // Cat has bought something herself and Bob hasn't, so she leads by price.
  expect(await team('level=1&sortingField.field=price&sortingField.order=desc')).toEqual(['小猫_', '大宝'])
  // Bob has brought one and Cat nobody; an empty order sorts downwards too.
  expect(await team('level=1&sortingField.field=userCount&sortingField.order=')).toEqual(['大宝', '小猫_'])
  // The query is a percent sign. It is searched for as it stands and not as a wildcard, which
  // would find everybody.
  expect(await team('level=1&nickname=%25')).toEqual([])
  // Eve is Bob's, so she is on Ann's second level, and Ann has a twentieth of her 3,000.
  expect(await page(ann, 'brokerage-user/child-summary-page', 'level=2')).toMatchObject({
    list: [{ nickname: '伊夫', brokerageTime: now, orderCount: 1, brokeragePrice: 150, brokerageUserCount: 0 }],
  })

  const times = (day: string) => `times[0]=${day}+00:00:00&times[1]=${day}+23:59:59`
  // The clock is at 04:00 UTC, so the date in UTC is also the date in Shanghai.
  const today = new Date(now).toISOString().slice(0, 10)
  // Ann has 250 + 150 = 400, Bob 300. Bob sees his own name whole, but hers only in part.
  expect(await names(bob, 'rank-page-by-price', times(today))).toEqual(['安**', '大宝'])
  // Ann brought two and Bob one. She sees his name whole, as he is of her team.
  expect(await names(ann, 'rank-page-by-user-count', times(today))).toEqual(['安安', '大宝'])
  expect(await names(ann, 'rank-page-by-price', times('2027-01-01'))).toEqual([])
  const place = async ({ ask }: Buyer) => {
    // The same two times as above, but without an index: both ways of writing a list are
    // understood.
    const query = `times=${today}+00:00:00&times=${today}+23:59:59`
    return (await ask(`GET /trade/brokerage-user/get-rank-by-price?${query}`)).data
  }
  // Eve has earned nothing, so she has no place and gets 0.
  expect([await place(ann), await place(bob), await place(eve)]).toEqual([1, 2, 0])

  // at noon in Shanghai it is still the day before in Los Angeles
  const there = { 'time-zone': 'America/Los_Angeles' }
  const records = `GET /trade/brokerage-record/page?createTime[0]=${today}+00:00:00`
  expect((await ann.ask(records)).data).toMatchObject({ total: 2 })
  // Midnight of that date is still to come there, so both records lie before it.
  expect((await ann.ask(records, undefined, there)).data).toMatchObject({ total: 0 })
  wait(1)
  // A day later the 400 of the ranking are what she earned yesterday.
  expect((await about(ann)).yesterdayPrice).toBe(400)
})
