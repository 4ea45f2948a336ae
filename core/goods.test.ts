/*
 * Checks offers, delivery, promotions and the category tree on small made-up goods, where ids
 * alone tell which variant or category was picked.
 */
import { expect, test } from 'vitest'
import {
  bestOffer,
  canGoTogether,
  categoryTree,
  type DeliveryType,
  type SkuNow,
  type Spu,
  withPromotions,
} from './goods'

/**
 * Without a promotion the key is missing altogether, not undefined, so a variant can have no
 * promotion price or one of 0; `bestOffer` passes over both.
 */
const sku = (id: number, stock: number, promotionPrice?: number): SkuNow => ({
  id,
  stock,
  price: 900,
  marketPrice: 900,
  properties: [],
  ...(promotionPrice !== undefined && { promotionPrice }),
})

test.each<[string, SkuNow[], number | undefined]>([
  ['the lowest price', [sku(1, 5, 500), sku(2, 5, 300), sku(3, 5, 400)], 2],
  ['of two alike the later one', [sku(1, 5, 300), sku(2, 5, 300)], 2],
  ['none that is sold out', [sku(1, 0, 100), sku(2, 5, 300)], 2],
  ['none without a promotion', [sku(1, 5, 0), sku(2, 5)], undefined],
])('the best offer is %s', (_what, skus, found) => expect(bestOffer({ skus })?.id).toBe(found))

// In the second row the first goods fit both others, but those two share no way of delivery: each
// pair has to match, not just neighbours.
test.each<[boolean, DeliveryType[][]]>([
  [true, [[1, 2], [2]]],
  [false, [[1, 2], [1], [2]]],
  [false, [[1], []]],
  [true, [[1]]],
])('that goods can go together is %s: %j', (isSo, types) =>
  expect(canGoTogether(types.map(deliveryTypes => ({ deliveryTypes })))).toBe(isSo),
)

test('goods take over what their own variants cost now, and lose what is over', () => {
  const goods = { id: 7, skus: [sku(1, 5), sku(2, 5)] } as Spu
  const promotion = { id: 2, promotionId: 3, promotionType: 4, promotionPrice: 500, promotionEndTime: 9 }
  // Goods 8 has a variant with id 1 as well. Its promotion mustn't reach variant 1 of goods 7,
  // which stays without a price.
  const now = withPromotions(goods, [
    { id: 8, skus: [{ ...promotion, id: 1 }] },
    { id: 7, skus: [promotion] },
  ])
  expect(now.skus?.map(({ promotionPrice }) => promotionPrice)).toEqual([undefined, 500])
  expect(withPromotions(goods, []).skus).toEqual(goods.skus)
})

test('categories nest as deep as they go, and one without its parent is left out', () => {
  // Pairs of id and parent. The parent 9 of category 4 doesn't exist, so 4 is never reached from
  // the top.
  const all = [
    [1, 0],
    [2, 1],
    [3, 2],
    [4, 9],
  ].map(([id = 0, parentId = 0]) => ({ id, parentId, name: '', picUrl: '' }))
  expect(categoryTree(all)).toMatchObject([{ id: 1, children: [{ id: 2, children: [{ id: 3 }] }] }])
  expect(categoryTree(all)).toHaveLength(1)
})
