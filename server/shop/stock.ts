// What is left of the goods, and what they cost.
import { sql } from '../database'
import { skus, spus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'
import { listen } from './events'

interface Pieces {
  skuId: number
  count: number
}

/** Changes a variant, and what its goods tell of all their variants. */
export function changeSku(house: Owner, id: number, change: { price?: number; marketPrice?: number; stock?: number }) {
  const { spuId, price, marketPrice } = skus.update(house, id, change)
  // what is struck through beside a price is the higher one
  if (marketPrice < price) skus.update(house, id, { marketPrice: price })
  const all = skus.find(house, { spuId })
  const [cheapest] = [...all].sort((a, b) => a.price - b.price)
  const stock = all.reduce((sum, sku) => sum + sku.stock, 0)
  spus.update(house, spuId, { price: cheapest!.price, marketPrice: cheapest!.marketPrice, stock })
}

export function takeFromStock(house: Owner, { skuId, count }: Pieces) {
  const { stock, spuId } = skus.get(house, skuId)
  if (stock < count) refuse(`“${spus.get(house, spuId).name}”库存不足`)
  changeSku(house, skuId, { stock: stock - count })
}

/** A variant that the shop has given up meanwhile takes nothing back. */
export function putBack(house: Owner, { skuId, count }: Pieces) {
  const sku = skus.first(house, sql`id = ${skuId}`)
  if (sku) changeSku(house, skuId, { stock: sku.stock + count })
}

listen('sales', {
  orderPaid: (member, { items }) => items.forEach(item => countSold(member, item, item.count)),
  itemRefunded: (member, _order, item) => countSold(member, item, -item.count),
})
function countSold(member: Owner, { spuId }: { spuId: number }, pieces: number) {
  const house = houseOf(member)
  const spu = spus.first(house, sql`id = ${spuId}`)
  if (spu) spus.update(house, spuId, { salesCount: spu.salesCount + pieces })
}
