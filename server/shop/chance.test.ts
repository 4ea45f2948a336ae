// Fifty people want the last twenty pieces, over bad lines, from a server that is killed five times. Time runs 900 times as
// fast: `SECONDS=96 npx vitest run chance` is a whole day.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { afterSaleStatus, afterSaleWays } from '#core/afterSale'
import { orderStatus } from '#core/order'
import { payMinutes } from '#core/payOrder'
import type { Session } from '#core/session'
import type { Envelope } from '#core/value'
import { sql } from '../database'
import { startSession } from '../member/sessions'
import { users } from '../member/users'
import { skus, spus } from '../modules/spu'
import { Refusal } from '../refusal'
import { afterSales } from './afterSales'
import { balance } from './ledgers'
import { orderItems, orderOf, orders } from './orders'
import { newFolder, shopIn } from './testing'

/**
 * Real seconds. The default 8 make 8 × 900 = 7,200 seconds, two hours of shop time.
 */
const seconds = Number(process.env.SECONDS ?? 8)
const speed = 900
const opened = Date.now()
/**
 * Starts at midnight in Shanghai and gains 900 ms for each real one. Whatever runs in the test
 * process goes by it.
 */
const clock = () => Date.parse('2027-02-01T00:00:00+08:00') + (Date.now() - opened) * speed
const evening = clock() + seconds * 1000 * speed

const dataDir = newFolder()
const built = mkdtempSync(resolve('node_modules', '.chance-')) // where its packages are found
afterAll(() => rmSync(built, { recursive: true }))
// The server has to run as a process of its own, so that it can be killed without the test; plain
// Node gets it as built JavaScript.
await build({ configFile: false, logLevel: 'error', build: { ssr: 'server/app.ts', outDir: built } })

/**
 * Starts a server on the shared data folder. Its clock takes up the shop time of this moment and
 * runs on at the same speed, so after a restart it still agrees with the test's. Port 0 takes any
 * free port, which is why the address comes back anew each time.
 */
async function serve() {
  const code = `
    const { createServer } = await import(${JSON.stringify(`${built}/app.js`)})
    const clock = () => ${clock()} + (Date.now() - ${Date.now()}) * ${speed}
    const app = await createServer({ dataDir: ${JSON.stringify(dataDir)}, clock })
    console.log(await app.listen({ port: 0 }))`
  const child = spawn(process.execPath, ['--input-type=module', '-e', code], { stdio: ['ignore', 'pipe', 'inherit'] })
  // The first line printed is the address. It comes after listen, so whoever gets it can ask at
  // once.
  const [address] = await once(createInterface({ input: child.stdout }), 'line')
  return { child, address: String(address) }
}

const one = <T>(items: readonly T[]) => items[Math.floor(Math.random() * items.length)]!
const chance = (share: number) => Math.random() < share

test('no fen and no piece is lost or made', { timeout: (seconds + 300) * 1000 }, async () => {
  let { child, address } = await serve()
  // Reads the variable when the test ends, so it kills the server that runs by then and not the
  // first one.
  onTestFinished(() => void child.kill('SIGKILL'))
  const { house, sell, shop, work, equip } = shopIn(dataDir, clock)
  // 12 cups and 8 pens: the 20 pieces that are counted again at the end.
  const goods = [sell('杯子', 2500, 12), sell('笔', 990, 8)]
  const money = 50_000
  let answersLost = 0

  function shopper(i: number) {
    const userId = users.create(house(), { mobile: String(13_800_000_000 + i), nickname: `${i}` })
    const her = equip(userId, money)
    let session = startSession(house(), userId)
    // Each shopper counts for himself, so the same ids, change_1 and so on, go out from different
    // members.
    let writes = 0

    // One try. It reads address and session when called, so a later try reaches the restarted
    // server with the renewed token.
    async function ask(route: string, body: unknown = {}, changeId = '') {
      const [method = '', url] = route.split(' ')
      const headers = {
        authorization: `Bearer ${session.accessToken}`,
        'content-type': 'application/json',
        'change-id': changeId,
      }
      try {
        const reply = await fetch(`${address}/api${url}`, { method, headers, body: JSON.stringify(body) })
        return (await reply.json()) as Envelope
      } catch {
        return undefined // the server was killed
      }
    }

    /** Goes out under the same id until there is an answer. */
    async function send<T = unknown>(route: string, body?: unknown) {
      // Made once, outside the loop: a new id for every try would make each of them another write,
      // and a repeated order would be a second order.
      const changeId = `change_${++writes}`
      let lost: Envelope | undefined
      for (;;) {
        const reply = await ask(route, body, changeId)
        if (!reply) await pause(100)
        else if (reply.code === 401) {
          // The access token has run out. When renewing fails too, the old session stays and the
          // loop comes round again; the write keeps its id meanwhile.
          const renewed = await ask(`POST /member/auth/refresh-token?refreshToken=${session.refreshToken}`)
          if (renewed?.code === 0) session = renewed.data as Session
        } else if (!lost && chance(0.1)) {
          // One answer in ten is dropped as if the line had broken after the server did the work.
          // It happens at most once for a write, then the same request goes out again.
          lost = reply
          answersLost++
        } else {
          // What had succeeded must be answered the same the second time, with the same order id
          // for example. A refusal isn't held to this, as things may have changed since.
          if (lost?.code === 0) expect(reply).toEqual(lost)
          return reply as Envelope<T>
        }
      }
    }

    async function buy() {
      const wish = her.wish([one(goods), one([1, 1, 2, 3])])
      const { code, data } = await send<{ id: number; payOrderId: number }>('POST /trade/order/create', wish)
      // A code other than 0 is a refusal, for instance when nothing is left.
      if (code || chance(0.1)) return // some never pay
      const pay = () => send('POST /pay/order/submit', { id: data.payOrderId, channelCode: 'wallet' })
      const cancel = () => send(`DELETE /trade/order/cancel?id=${data.id}`)
      // Two writes with ids of their own race for one order: pay twice, or in a third of the cases
      // pay and cancel. At most one of them may succeed.
      const replies = await Promise.all([pay(), one([pay, pay, cancel])()])
      expect(replies.filter(({ code }) => code === 0).length).toBeLessThan(2)
    }

    /** Changes her mind about something that she has. */
    async function regret() {
      // Read straight from the shop's data, without the server; only her writes go over the bad
      // line.
      const all = orders.find(her.member(), { status: [orderStatus.paid, orderStatus.shipped, orderStatus.completed] })
      if (!all.length) return
      const { id, status, items } = orderOf(her.member(), one(all).id)
      if (status === orderStatus.shipped && chance(0.5)) await send(`PUT /trade/order/receive?id=${id}`)
      // Goes by the status as read above, so goods that she has just confirmed are still a return.
      // What hasn't been sent needs only a refund.
      const way = status === orderStatus.paid ? afterSaleWays.refund : afterSaleWays.return
      const ask = () => send('POST /trade/after-sale/create', { orderItemId: items[0]!.id, way, applyReason: '其他' })
      // Asked twice at once, and the answers aren't looked at: money given back twice would show
      // in the sums at the end.
      await Promise.all([ask(), ask()])
      for (const { id } of afterSales.find(her.member(), { status: afterSaleStatus.agreed }))
        await send('PUT /trade/after-sale/delivery', { id, logisticsId: 1, logisticsNo: '1' })
    }

    return {
      her,
      async spendDay() {
        while (clock() < evening) {
          await one([buy, regret])()
          await pause(Math.random() * 200)
        }
      },
    }
  }

  /** Others may have been quicker. */
  const say = (...words: string[]) => {
    // The list was read before the command runs, and a buyer may have changed the order through
    // the server in between. A Refusal is expected then; other errors fail the test.
    try {
      shop(...words)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
    }
  }
  async function runShop() {
    while (clock() < evening) {
      await work()
      for (const [, { no }] of orders.ofAll(house(), sql`status = ${orderStatus.paid}`)) {
        if (chance(0.1)) say('ship', no, '顺丰', '1')
        if (chance(0.05)) say('close', no)
      }
      for (const [member, request] of afterSales.ofAll(house(), sql`status < ${afterSaleStatus.refunded}`)) {
        const { no, status, way, orderItemId } = request
        // Read now, since the order may have been shipped after the request was made.
        const isSent = orders.get(member, orderItems.get(member, orderItemId).orderId).status !== orderStatus.paid
        if (status === afterSaleStatus.sentBack) say('restock', no)
        // money back for goods that are kept: it was asked for while they were still here
        else if (chance(0.3) || (isSent && way === afterSaleWays.refund)) say('refuse', no, '不行')
        else say('agree', no)
      }
      // 60,000 / 900 is about 67 ms, one minute of shop time between rounds.
      await pause(60_000 / speed)
    }
  }
  async function killServer() {
    for (let i = 0; i < 5; i++) {
      // The kills fall between the sixths of the run, about 1.3 seconds apart by default. SIGKILL
      // leaves the server no moment to finish or tidy up.
      await pause((seconds * 1000) / 6)
      child.kill('SIGKILL')
      ;({ child, address } = await serve())
    }
  }

  const shoppers = Array.from({ length: 50 }, (_, i) => shopper(i))
  await Promise.all([...shoppers.map(({ spendDay }) => spendDay()), runShop(), killServer()])
  // Lets the time to pay pass for the last orders too, so that the round of work after it finds
  // them overdue.
  await pause((payMinutes * 60_000) / speed)
  await work()

  const all = orders.ofAll(house(), sql`TRUE`).map(([member, { id }]) => orderOf(member, id))
  const pieces = (items: { count: number }[]) => items.reduce((sum, { count }) => sum + count, 0)
  // Closed orders and refunded items hold no pieces; the rest must be missing from the shelf.
  const sold = pieces(
    all.flatMap(({ status, items }) => (status === orderStatus.closed ? [] : items.filter(item => !item.isRefunded))),
  )
  const shelf = spus.find(house(), { id: goods.map(skuId => skus.get(house(), skuId).spuId) })
  expect(sold + shelf.reduce((sum, { stock }) => sum + stock, 0)).toBe(20)
  expect(shelf.reduce((sum, { salesCount }) => sum + salesCount, 0)).toBe(sold)

  for (const { her } of shoppers) {
    // Includes orders that were paid and closed later; their refundPrice takes them out of the sum
    // again.
    const paid = orders.find(her.member(), sql`payTime > 0`)
    const spent = paid.reduce((sum, { payPrice, refundPrice }) => sum + payPrice - refundPrice, 0)
    const rows = balance.rows.find(her.member())
    expect(her.money()).toBe(money - spent)
    // The rows alone must explain the balance, the 50,000 at the start included.
    expect(her.money()).toBe(rows.reduce((sum, { amount }) => sum + amount, 0))
    expect(her.money()).toBeGreaterThanOrEqual(0)
    for (const { payPrice, deliveryPrice, logisticsNo, status, refundPrice } of paid) {
      // Once something was shipped, its delivery isn't paid back. Each order has one item, so a
      // refund closes the whole order, and an order that isn't closed has given nothing back.
      const back = payPrice - (logisticsNo ? deliveryPrice : 0)
      expect(refundPrice).toBe(status === orderStatus.closed ? back : 0)
    }
  }
  if (process.env.SECONDS) {
    const requests = afterSales.ofAll(house(), sql`TRUE`).length
    const [paid, closed] = [
      all.filter(({ payTime }) => payTime),
      all.filter(({ status }) => status === orderStatus.closed),
    ]
    console.info({ orders: all.length, paid: paid.length, closed: closed.length, requests, answersLost, sold })
  }
})
