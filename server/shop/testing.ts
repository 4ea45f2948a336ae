// For tests: a shop with its own side, and people who buy there.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { type DeliveryType, deliveryTypes } from '#core/goods'
import type { User } from '#core/session'
import { Db } from '../database'
import { doDue } from '../due'
import { addresses } from '../modules/address'
import { pickUpStores } from '../modules/pickUpStore'
import { skus, spus } from '../modules/spu'
import { houseId, ownerOf } from '../owner'
import { startServer } from '../testing'
import { Turns } from '../turns'
import { memberOf } from '../valued'
import { balance } from './ledgers'
import { changeSku } from './stock'
import { answerShop } from './words'

/**
 * Each call makes a folder of its own, so shops don't share data, and it is deleted when the tests
 * are done.
 */
export function newFolder() {
  const dataDir = mkdtempSync(join(tmpdir(), 'shop-'))
  afterAll(() => rmSync(dataDir, { recursive: true }))
  return dataDir
}

/** The shop's own side, beside the server that works on this folder. */
export function shopIn(dataDir: string, clock: () => number) {
  // A second connection to the folder's data, next to the server's own, as when the shop's words
  // are run beside a running server.
  const db = new Db(dataDir)
  afterAll(() => db.close())
  // Made anew at each call, because an owner carries the time at which it was made. A kept one
  // would not notice that a test has moved the clock.
  const house = () => ownerOf(houseId, db, clock())
  // Says where returns go before a test agrees to one, since the buyer is told of it then.
  answerShop(house(), ['returns-to', '仓库 上海市静安区二号'])
  return {
    house,
    store: pickUpStores.create(house(), { name: '一号店' }),
    /** Puts goods of one variant on sale, and answers the variant. */
    sell(name: string, price: number, stock: number, types: DeliveryType[] = Object.values(deliveryTypes)) {
      const spuId = spus.create(house(), { name, deliveryTypes: types })
      const skuId = skus.create(house(), { spuId })
      // Price and stock go through changeSku, which also brings the price and the total stock of
      // the goods up to date.
      changeSku(house(), skuId, { price, stock })
      return skuId
    },
    // Reads the stored stock at each call, so it shows what the server has changed meanwhile.
    stockOf: (skuId: number) => skus.get(house(), skuId).stock,
    /** `shop('ship', no, '顺丰', 'SF1')`: what is printed. */
    shop: (...said: string[]) => db.transaction(() => answerShop(house(), said)).join('\n'),
    /** What the server does each minute. */
    work: () => doDue(new Turns(), house()),

    /** Gives a user an address and so much money. */
    equip(userId: number, money: number) {
      // A function for the same reason as the house: the member has to carry the present time.
      const member = () => memberOf(house(), userId)
      const where = { areaName: '上海市 上海市 静安区', detailAddress: '一号' }
      const addressId = addresses.create(member(), { name: '小明', mobile: '13800000000', ...where })
      // Without money no entry is booked, and the balance is simply empty.
      if (money) balance.book(member(), { amount: money, title: '开始', event: 'start' })
      return {
        member,
        addressId,
        money: () => balance.of(member()),
        /** An order by express: pairs of variant and count. */
        wish: (...items: [skuId: number, count: number][]) => ({
          items: items.map(([skuId, count]) => ({ skuId, count })),
          deliveryType: deliveryTypes.express,
          addressId,
        }),
      }
    },
  }
}

/**
 * Server and shop's side get the same folder and the same clock, so each sees what the other does,
 * at the same time.
 */
export async function startShop(clock: () => number) {
  const dataDir = newFolder()
  const { person } = await startServer({ dataDir, clock })
  const shop = shopIn(dataDir, clock)
  // One counter for all buyers, so no two writes get the same change-id by chance.
  let writes = 0
  return {
    ...shop,
    // Signs in a new person, asks the server for the id, and uses it to give that person an
    // address and money directly in the data.
    async buyer(money = 0) {
      const ask = await person()
      const { id } = (await ask<User>('GET /member/user/get')).data
      const her = shop.equip(Number(id), money)
      // Headers given by a test come last and win, so it can send the same change-id twice or an
      // empty one.
      const write = <T = unknown>(route: string, body?: unknown, headers?: Record<string, string>) =>
        ask<T>(route, body, { 'change-id': `change_${++writes}`, ...headers })
      return {
        ...her,
        ask,
        write,
        // Hands on just the data. A test that expects a refusal uses write instead, where code and
        // msg can be seen.
        async order(...items: Parameters<typeof her.wish>) {
          const reply = await write<{ id: number; payOrderId: number }>('POST /trade/order/create', her.wish(...items))
          return reply.data
        },
        pay: (id: number, channelCode = 'wallet') => write('POST /pay/order/submit', { id, channelCode }),
      }
    },
  }
}
