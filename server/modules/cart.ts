/*
 * Keeps a member's cart as one line per SKU and answers the routes that list, fill, change and
 * empty it. Lines belong to the member, while goods, prices and stock are looked up in the house,
 * so a line stores just the SKU, the count and whether it is selected. Adding to a line and
 * changing its count pass the same stock check. When an order is made, the event listener takes
 * the ordered lines out.
 */
import type { CartItem } from '#core/cart'
import { onSale } from '#core/goods'
import { mostPieces } from '#core/order'
import { flag, id, list, within } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { priceNow } from '../shop/discounts'
import { listen } from '../shop/events'
import { skus, spus } from './spu'

const count = within(1, mostPieces).named('数量').required
const lines = records(
  'cartLine',
  { skuId: id.about('sku'), count, selected: flag },
  { backup: false, unique: ['skuId'] },
)

function cartItemOf(house: Owner, { id, skuId, count, selected }: ReturnType<typeof lines.get>): CartItem {
  const sku = skus.get(house, skuId)
  const spu = spus.get(house, sku.spuId)
  // The count is fitted to the stock for display and not written back: 5 wanted with 3 left shows
  // 3, and with none left it shows 1. A sold-out SKU sets the stock of `spu` to 0, which moves its
  // line to `invalidList`.
  return {
    id,
    count: Math.max(1, Math.min(count, sku.stock)),
    selected,
    sku: { ...sku, price: priceNow(house, sku) },
    spu: { ...spu, description: '', stock: sku.stock > 0 ? spu.stock : 0 },
  }
}

function checkStock(house: Owner, skuId: number, count: number) {
  const { stock, spuId } = skus.get(house, skuId)
  if (spus.get(house, spuId).status !== onSale) refuse('该商品已下架')
  if (stock < count) refuse(stock > 0 ? `库存不足，最多可买 ${stock} 件` : '该商品无库存')
  if (count > mostPieces) refuse(`每种商品一次最多买 ${mostPieces} 件`)
}

listen('cart', {
  /** What is no longer in the cart was ordered on another device, maybe: it isn't sold again. */
  orderMade(member, { items }) {
    for (const { cartId, skuId, spuName } of items) {
      // An item without a `cartId` names no cart line, so there is none to remove.
      if (!cartId) continue
      const line = lines.first(member, { id: cartId, skuId }) ?? refuse(`“${spuName}”已不在购物车里，请刷新后再试`)
      lines.remove(member, line.id)
    }
  },
})

const ids = list(id, 200)

export default routes('/trade/cart', {
  'GET /list': {
    run({ user, house }) {
      const all = lines.find(user).map(line => cartItemOf(house, line))
      const isValid = ({ spu }: CartItem) => spu.status === onSale && spu.stock > 0
      return { validList: all.filter(isValid), invalidList: all.filter(line => !isValid(line)) }
    },
  },
  'POST /add': {
    body: { skuId: id, count },
    run({ user, house, body: { skuId, count } }) {
      const before = lines.first(user, { skuId })
      // The limits must hold for the total, not just for what is added: 2 in the cart and 3 more
      // are checked and stored as 5.
      const sum = count + (before?.count ?? 0)
      checkStock(house, skuId, sum)
      if (before) return lines.update(user, before.id, { count: sum, selected: true }).id
      return lines.create(user, { skuId, count, selected: true })
    },
  },
  'PUT /update-count': {
    body: { id, count },
    run({ user, house, body: { id, count } }) {
      checkStock(house, lines.get(user, id).skuId, count)
      lines.update(user, id, { count })
    },
  },
  'PUT /update-selected': {
    body: { ids, selected: flag },
    run({ user, body: { ids, selected } }) {
      // Looking the ids up first passes over those that are no longer among the member's lines.
      for (const { id } of lines.find(user, { id: ids })) lines.update(user, id, { selected })
    },
  },
  'DELETE /delete': {
    query: { ids },
    run({ user, query: { ids } }) {
      for (const { id } of lines.find(user, { id: ids })) lines.remove(user, id)
    },
  },
})
