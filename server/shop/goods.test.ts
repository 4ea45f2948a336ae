/*
 * Runs goods, prices, carts, favourites, footprints and comments through the server's routes and
 * compares the answers with what was put into the records directly. The first test starts a whole
 * server on a new folder to see what an opened shop holds. The others each start a shop of their
 * own with `startShop`, fill it through `sell`, and then ask as one or more buyers. Time comes
 * from a function that the test hands in, so it stands still unless the test moves it.
 */
import { expect, test } from 'vitest'
import type { CartItem } from '#core/cart'
import type { DiyPage } from '#core/diyPage'
import type { ProductCategory, SettlementProduct, Spu } from '#core/goods'
import { freightOf } from '#core/price'
import type { Envelope, Paged } from '#core/value'
import { categories } from '../modules/category'
import { comments } from '../modules/comment'
import { skus, spus } from '../modules/spu'
import { startServer } from '../testing'
import { discounts } from './discounts'
import { openShop } from './opening'
import { payOrders } from './paying'
import { changeSku } from './stock'
import { newFolder, shopIn, startShop } from './testing'

/**
 * Noon at UTC+8, the offset by which the shop's first offers count their days, and so far from
 * midnight on either side.
 */
const at = Date.parse('2027-01-31T04:00:00Z')
const tenMinutes = 600_000

interface Cart {
  validList: CartItem[]
  invalidList: CartItem[]
}
/**
 * Drops the envelope without looking at its code, so a refused call shows up only as data that
 * doesn't match.
 */
const dataOf = async <T>(answer: Promise<Envelope<T>>) => (await answer).data

test('a new shop opens once, and everybody can look around in it', async () => {
  const dataDir = newFolder()
  const { app, call } = await startServer({ dataDir, clock: () => at })
  const all = await dataOf(call<ProductCategory[]>('GET /product/category/list'))
  const top = all.filter(({ parentId }) => !parentId)
  expect(top).toHaveLength(6)
  const { list, total } = await dataOf(call<Paged<Spu>>('GET /product/spu/page?pageSize=100'))
  expect([total, list.length]).toEqual([23, 23]) // one is off the shelf
  // In the default order, what is sold out comes after all that can be bought.
  expect(list.at(-1)).toMatchObject({ stock: 0, salesCount: 0 })
  expect((await app.inject(list[0]!.picUrl)).headers['content-type']).toContain('svg')
  const home = await dataOf(call<DiyPage>('GET /promotion/diy-page/get?id=1'))
  expect(home.property.components[0]).toMatchObject({ id: 'text', property: { text: expect.stringContaining('模拟') } })

  const { house } = shopIn(dataDir, () => at)
  for (const { id } of categories.find(house())) categories.remove(house(), id)
  spus.update(house(), list[0]!.id, { name: '改过' })
  // The categories are gone but the goods are not, and either of them is enough to keep the
  // shelves from being filled a second time. The count is 24 and not 23 because it takes in the
  // one off the shelf.
  openShop(house())
  expect([categories.count(house()), spus.count(house()), spus.get(house(), list[0]!.id).name]).toEqual([0, 24, '改过'])
})

test('goods are found by word, by category with what lies below, and in the order asked for', async () => {
  const { house, sell, buyer } = await startShop(() => at)
  const { ask } = await buyer()
  const parentId = categories.create(house(), { name: '上' })
  const categoryId = categories.create(house(), { name: '下', parentId })
  const sold = [sell('灯 甲', 300, 5), sell('灯 乙', 100, 0), sell('灯 100%', 200, 5)].map(id => skus.get(house(), id))
  for (const { spuId } of sold) spus.update(house(), spuId, { categoryId })
  const names = async (query: string) =>
    (await dataOf(ask<Paged<Spu>>(`GET /product/spu/page?${query}`))).list.map(({ name }) => name)
  const [first, second, third] = ['灯 甲', '灯 乙', '灯 100%']
  // The three cost 300, 100 and 200 fen, and the second has no stock: it comes last by default,
  // but first by rising price. A sort field that isn't known, such as `constructor`, falls back to
  // the default order, whose second page of two holds just that one.
  const cases: [string, (string | undefined)[]][] = [
    [`categoryId=${parentId}`, [first, third, second]],
    [`categoryIds=${parentId},9&sortField=price&sortAsc=true`, [second, third, first]],
    [`categoryId=${categoryId}&sortField=createTime&sortAsc=false`, [third, second, first]],
    [`categoryId=${categoryId}&sortField=constructor&pageNo=2&pageSize=2`, [second]],
    [`keyword=${encodeURIComponent('0%')}`, [third]],
    [`keyword=&categoryId=${categoryId}&ids=${sold[0]!.spuId}`, [first]],
  ]
  for (const [query, found] of cases) expect(await names(query), query).toEqual(found)

  skus.update(house(), sold[2]!.id, { properties: [{ propertyName: '颜色', valueName: '米白 A6' }] })
  // Every word has to be found, but each may be found somewhere else: `a6 下 100` takes one from
  // the variant's value, one from the category and one from the name. Case doesn't count, and a
  // full-width space parts words too. A property's own name finds nothing, only its value does.
  const words: [string, (string | undefined)[]][] = [
    ['甲　灯', [first]],
    ['上', [first, third, second]], // a category above
    ['a6 下 100', [third]],
    ['颜色', []],
    ['灯 杯', []],
  ]
  // `arrayContaining` of an empty list would accept any answer, so where nothing should be found
  // the list is compared as it is. For the others, neither order nor extra finds are checked.
  for (const [keyword, found] of words)
    expect(await names(`keyword=${encodeURIComponent(keyword)}`), keyword).toEqual(
      found.length ? expect.arrayContaining(found) : [],
    )

  spus.update(house(), sold[0]!.spuId, { status: 0 })
  // Goods off the shelf are answered with success and no data, not with a refusal.
  expect(await ask(`GET /product/spu/get-detail?id=${sold[0]!.spuId}`)).toMatchObject({ code: 0, data: null })
  expect(await names(`categoryId=${parentId}`)).toEqual([third, second])
})

test('goods page, cart and order know one price, until the discount ends, and the shop sorts by it', async () => {
  let now = at
  const { house, sell, buyer } = await startShop(() => now)
  const categoryId = categories.create(house(), { name: '杯子' })
  const skuId = sell('杯子', 1000, 10)
  const { spuId } = skus.get(house(), skuId)
  discounts.create(house(), { skuId, price: 700, endTime: at + tenMinutes })
  for (const id of [spuId, skus.get(house(), sell('碗', 800, 1)).spuId]) spus.update(house(), id, { categoryId })
  const { ask, write, order, member } = await buyer()
  // The names by rising price, and after them the price that the goods page shows.
  const sorted = async () => {
    const page = await ask<Paged<Spu>>(`GET /product/spu/page?categoryId=${categoryId}&sortField=price&sortAsc=true`)
    const { priceNow } = await dataOf(ask<Spu>(`GET /product/spu/get-detail?id=${spuId}`))
    return [...page.data.list.map(({ name }) => name), priceNow]
  }
  // Each call makes a real order of two pieces, so it uses up some of the ten in stock.
  const prices = async () => {
    const [product] = await dataOf(ask<SettlementProduct[]>(`GET /trade/order/settlement-product?spuIds=${spuId}`))
    const { validList } = await dataOf(ask<Cart>('GET /trade/cart/list'))
    const { payOrderId } = await order([skuId, 2])
    const ordered = payOrders.get(member(), payOrderId).price
    return [product?.skus[0]?.promotionPrice, validList[0]?.sku.price, ordered]
  }
  await write('POST /trade/cart/add', { skuId, count: 1 })
  expect(await prices()).toEqual([700, 700, 1400 + freightOf(1400)])
  expect(await sorted()).toEqual(['杯子', '碗', 700])
  // This lands exactly on the discount's `endTime`, at which it no longer counts. The cup goes
  // from 700 back to 1000 and so falls behind the bowl at 800.
  now += tenMinutes
  expect(await sorted()).toEqual(['碗', '杯子', 1000])
  expect(await prices()).toEqual([undefined, 1000, 2000 + freightOf(2000)])
})

test('the price that is struck through is never below the one that the goods cost', async () => {
  const { house, sell, shop } = await startShop(() => at)
  const skuId = sell('杯子', 1000, 10)
  const compared = (yuan: string) => {
    shop('price', String(skuId), yuan)
    return spus.get(house(), skus.get(house(), skuId).spuId).marketPrice
  }
  // The command takes yuan and the records hold fen. A price of 12 lifts the struck-through one
  // from 1000 to 1200; a price of 9 is lower and leaves it there.
  expect(['12', '9'].map(compared)).toEqual([1200, 1200])
})

test('a cart follows the shop, holds no more than there is, and loses what was ordered', async () => {
  const { house, sell, buyer } = await startShop(() => at)
  const [cup, lamp, pen] = [sell('杯子', 1000, 3), sell('灯', 2000, 5), sell('笔', 100, 5000)]
  const { ask, write, wish } = await buyer()
  const stranger = await buyer()
  const add = (skuId: number, count: number) => write('POST /trade/cart/add', { skuId, count })
  const cart = () => dataOf(ask<Cart>('GET /trade/cart/list'))

  await add(cup, 1)
  await add(cup, 2)
  // One and two pieces are added up on one line, which then holds all three in stock, so a fourth
  // is refused.
  expect(await add(cup, 1)).toMatchObject({ msg: '库存不足，最多可买 3 件' })
  await add(lamp, 1)
  // With 5000 in stock, only the limit of 999 pieces can stop this buyer.
  expect((await stranger.write('POST /trade/cart/add', { skuId: pen, count: 999 })).code).toBe(0)
  expect((await stranger.write('POST /trade/cart/add', { skuId: pen, count: 1 })).msg).toContain('最多买 999 件')
  // The cart lists the latest line first, so the lamp comes before the cup.
  const [second, first] = (await cart()).validList
  expect([first, second].map(line => line?.count)).toEqual([3, 1])
  // A line belongs to its member: a stranger can't change it, and his deleting it has no effect.
  // An empty `ids` deletes nothing either. The cup that is still in the cart below proves both.
  expect((await stranger.write('PUT /trade/cart/update-count', { id: first!.id, count: 1 })).code).not.toBe(0)
  await stranger.write(`DELETE /trade/cart/delete?ids=${first!.id}`)
  await write('DELETE /trade/cart/delete?ids=')

  changeSku(house(), cup, { stock: 2, price: 900 })
  // The line held 3, but is shown with the 2 that are left and at the new price.
  expect((await cart()).validList[1]).toMatchObject({ count: 2, sku: { price: 900 } })
  const { items, ...rest } = wish([cup, 2])
  // The `cartId` ties the ordered item to its line, which the order then takes out of the cart.
  const wanted = { ...rest, items: items.map(item => ({ ...item, cartId: first!.id })) }
  expect((await write('POST /trade/order/create', wanted)).code).toBe(0)
  // Fills the stock up again, so that the second try can fail only because its line is gone.
  changeSku(house(), cup, { stock: 2 })
  // another device still shows it
  expect((await write('POST /trade/order/create', wanted)).msg).toBe('“杯子”已不在购物车里，请刷新后再试')
  expect(await cart()).toMatchObject({ validList: [{ id: second!.id }], invalidList: [] })
  changeSku(house(), lamp, { stock: 0 })
  // The lamp is still on the shelf; having no stock is enough to move its line to the invalid
  // ones.
  expect(await cart()).toMatchObject({ validList: [], invalidList: [{ spu: { stock: 0, status: 1 } }] })
})

test('favourites and footprints name each goods once, as it is now', async () => {
  const { house, sell, buyer } = await startShop(() => at)
  const [cup, lamp] = [sell('杯子', 1000, 3), sell('灯', 2000, 5)].map(id => skus.get(house(), id).spuId)
  const { ask } = await buyer()
  const names = async (marks: string) =>
    (await dataOf(ask<Paged<{ spuName: string }>>(`GET /product/${marks}/page?pageNo=1`))).list.map(
      each => each.spuName,
    )
  // The second look at the cup moves it ahead of the lamp instead of listing it twice.
  for (const id of [cup, lamp, cup]) await ask(`GET /product/spu/get-detail?id=${id}`)
  for (const spuId of [lamp, lamp]) await ask('POST /product/favorite/create', { spuId })
  // The new name appears in both lists, since they take it from the goods and keep no copy.
  spus.update(house(), lamp!, { name: '新灯' })
  expect([await names('browse-history'), await names('favorite')]).toEqual([['杯子', '新灯'], ['新灯']])
  expect((await ask(`GET /product/favorite/exits?spuId=${lamp}`)).data).toBe(true)
  await ask('DELETE /product/favorite/delete', { spuId: lamp })
  // An empty list removes nothing; emptying the whole history is left to `clean`.
  await ask('DELETE /product/browse-history/delete', { spuIds: [] })
  expect([await names('browse-history'), await names('favorite')]).toEqual([['杯子', '新灯'], []])
  await ask('DELETE /product/browse-history/clean')
  expect(await names('browse-history')).toEqual([])
})

test('a comment tells whose it is only where its writer wants that', async () => {
  const { house, sell, buyer } = await startShop(() => at)
  const { spuId } = skus.get(house(), sell('杯子', 1000, 3))
  const { ask, member } = await buyer()
  comments.create(member(), { spuId, scores: 5, content: '好' })
  comments.create(member(), { spuId, scores: 2, content: '差', isAnonymous: true })
  const page = async (type: number) =>
    (await dataOf(ask<Paged<object>>(`GET /product/comment/page?spuId=${spuId}&type=${type}`))).list
  const [anonymous, named] = await page(0)
  expect(anonymous).toMatchObject({ userNickname: '匿名用户', userAvatar: '', content: '差' })
  // Checks that the key itself is missing, for even an empty `userId` would pass the match above.
  expect(Object.keys(anonymous!)).not.toContain('userId')
  // Type 0 gave both; the comment with 5 points is found under 1 and the one with 2 under 3, while
  // 2 stays empty.
  expect([await page(1), await page(2), await page(3)]).toEqual([[named], [], [anonymous]])
})

test('the shop takes a comment out of public view, and its writer hears why', async () => {
  const { house, sell, buyer, shop } = await startShop(() => at)
  const { spuId } = skus.get(house(), sell('杯子', 1000, 3))
  const { ask, member } = await buyer()
  const [, id] = ['好用', '某某是骗子'].map(content => comments.create(member(), { spuId, scores: 5, content }))
  // Both comments are about the same cup, so the number of times that it is named tells how many
  // rows the search found.
  expect(shop('comments', '骗子').match(/杯子/g)).toHaveLength(1)
  shop('hide', String(id), '没有证据')
  const { list, total } = await dataOf(ask<Paged<object>>(`GET /product/comment/page?spuId=${spuId}`))
  expect([list, total]).toMatchObject([[{ content: '好用' }], 1])
  expect(await dataOf(ask('GET /tallora/notification/unread'))).toMatchObject([{ content: /没有证据.*某某是骗子/ }])
})
