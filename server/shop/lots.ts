// What an activity has to sell of its own, beside the goods' own stock. All of it is there again each time that it begins.
import type { OrderType, TradeOrder } from '#core/order'
import { id, whole } from '../fields'
import { skus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'
import { listen } from './events'

/** The fields of a variant on offer, beside its price. */
export const lot = { skuId: id, stock: whole, sold: whole }
interface Lot {
  skuId: number
  stock: number
  sold: number
}
interface Stocked<Product extends Lot> {
  products: Product[]
  /** When it began, the last time that it sold something. */
  soldSince: number
}

/** Its variants with what can be had of them, if it began then: never more than the shop has. */
export function left<Product extends Lot>(house: Owner, { products, soldSince }: Stocked<Product>, start: number) {
  const variants = skus.find(house, { id: products.map(({ skuId }) => skuId) })
  return products.map(({ sold, ...product }) => {
    const own = variants.find(({ id }) => id === product.skuId)?.stock ?? 0
    return { ...product, stock: Math.max(0, Math.min(own, product.stock - (soldSince === start ? sold : 0))) }
  })
}

export const sum = (lots: readonly { stock: number }[]) => lots.reduce((sum, { stock }) => sum + stock, 0)

/** The variant that somebody wants so many pieces of. */
export function take<Product extends Lot>(
  house: Owner,
  activity: Stocked<Product>,
  start: number,
  { skuId, count }: { skuId: number; count: number },
) {
  const product = left(house, activity, start).find(each => each.skuId === skuId) ?? refuse('该规格不参加活动')
  return product.stock < count ? refuse(product.stock ? `活动库存只剩 ${product.stock} 件` : '活动商品已售罄') : product
}

type Ordered = Pick<TradeOrder, 'type' | 'activityId' | 'createTime'>
type Own = (house: Owner, order: Ordered, skuId: number) => { stock: number; since: number }
const owns = new Map<OrderType, Own>()
/** What the activity of an order still has to sell of a variant, and since when; nothing where it has no pieces of its own. */
export const ownOf = (house: Owner, order: Ordered, skuId: number) =>
  owns.get(order.type as OrderType)?.(house, order, skuId)

interface Kind<Product extends Lot, Activity extends Stocked<Product>> {
  first(house: Owner, where: { id: number }): Activity | undefined
  update(house: Owner, id: number, values: Stocked<Product>): unknown
}
/** Follows the orders of a kind of activity; `startAt` tells when one began that was on at a time. */
export function countSales<Product extends Lot, Activity extends Stocked<Product>>(
  type: OrderType,
  kind: Kind<Product, Activity>,
  startAt: (house: Owner, activity: Activity, at: number) => number,
) {
  function count(member: Owner, order: TradeOrder, goods: { skuId: number; count: number }) {
    const house = houseOf(member)
    const activity = order.type === type ? kind.first(house, { id: order.activityId }) : undefined
    if (!activity) return
    const start = startAt(house, activity, order.createTime)
    const isSame = activity.soldSince === start
    if (activity.soldSince > start || (goods.count < 0 && !isSame)) return // it has begun anew since
    if (goods.count > 0) take(house, activity, start, goods)
    const moved = ({ skuId }: Lot) => (skuId === goods.skuId ? goods.count : 0)
    const products = activity.products.map(each => ({ ...each, sold: (isSame ? each.sold : 0) + moved(each) }))
    kind.update(house, order.activityId, { products, soldSince: start })
  }
  owns.set(type, (house, { activityId, createTime }, skuId) => {
    const activity = kind.first(house, { id: activityId }) ?? refuse('活动不存在或已结束')
    const since = startAt(house, activity, createTime)
    return { stock: take(house, activity, since, { skuId, count: 0 }).stock, since }
  })
  listen(`sales of ${type}`, {
    goodsTaken: count,
    orderClosed: (member, order) =>
      order.items.forEach(({ skuId, count: all, notHeld }) => count(member, order, { skuId, count: notHeld - all })),
  })
}
