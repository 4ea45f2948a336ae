// What an order asks for, and what that costs now. Features bring their steps of the price in their own modules.
import { deliveryTypes, onSale } from '#core/goods'
import { mostPieces, type OrderType, orderTypes } from '#core/order'
import { type PriceStep, type PriceStepName, priceOf } from '#core/price'
import { flag, id, list, oneOf, record, text, type Values, within } from '../fields'
import { skus, spus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'

const item = record({ skuId: id, count: within(1, mostPieces).named('数量').required, cartId: id }).required

/** What the app sends to settle an order and to make it. */
export const asked = {
  items: list(item, 50).named('商品').required,
  /** 0 is none yet. */
  deliveryType: oneOf(0, deliveryTypes.express, deliveryTypes.pickUp).named('配送方式'),
  addressId: id,
  pickUpStoreId: id,
  receiverName: text(20),
  receiverMobile: text(20),
  /** 0 is none. */
  couponId: id,
  /** Whether points pay as much of it as they can. */
  pointStatus: flag,
  /** At most one of these: the activity that it buys from. */
  seckillActivityId: id,
  combinationActivityId: id,
  pointActivityId: id,
  /** The group that it joins; without one it opens its own. */
  combinationHeadId: id,
}
export type Asked = Values<typeof asked>

/** What a feature makes of somebody's order; nothing, where it has no part in it. It may refuse the order. */
type Maker = (member: Owner, asked: Asked) => PriceStep | undefined
const makers = new Map<PriceStepName, Maker>()
export const priceStep = (name: PriceStepName, maker: Maker) => void makers.set(name, maker)

/** What an activity wants for one piece. With neither points nor a price, that is the goods' own. */
interface Offer {
  price: number
  point?: number
}
interface Wanted {
  activityId: number
  skuId: number
  count: number
  groupId: number
}
type Seller = (member: Owner, wanted: Wanted) => Offer
const sellers = new Map<OrderType, Seller>()
/** Brings a kind of activity. It refuses whom it doesn't sell to: when he asks for the price, and when he orders. */
export const sellAs = (type: OrderType, seller: Seller) => void sellers.set(type, seller)

function activityOf({ seckillActivityId, combinationActivityId, pointActivityId }: Asked) {
  const { ordinary, seckill, combination, point } = orderTypes
  if (seckillActivityId) return { type: seckill, activityId: seckillActivityId }
  if (combinationActivityId) return { type: combination, activityId: combinationActivityId }
  return pointActivityId ? { type: point, activityId: pointActivityId } : { type: ordinary, activityId: 0 }
}

/** Nothing else lowers what an activity asks. What is had for points alone is sent free of charge. */
function stepsOf(member: Owner, asked: Asked, offer: Offer | undefined): Parameters<typeof priceOf>[1] {
  const from = (names: PriceStepName[]) =>
    Object.fromEntries(names.map(name => [name, makers.get(name)?.(member, asked)]))
  if (!offer) return from([...makers.keys()])
  const price = offer.point ? offer.price : offer.price || Infinity
  const atItsPrice: PriceStep = ({ lines }) => ({
    lines: lines.map(line => ({ ...line, payPrice: Math.min(price, line.price) * line.count })),
  })
  return { ...(price && from(['freight'])), activity: atItsPrice }
}

/** The goods of an order with their price. Nobody but the shop says what they cost. */
export function settle(member: Owner, asked: Asked) {
  const house = houseOf(member)
  const lines = asked.items.map(({ skuId, count, cartId }) => {
    const { price, stock, properties, spuId } = skus.get(house, skuId)
    const { name: spuName, picUrl, categoryId, status, deliveryTypes } = spus.get(house, spuId)
    if (status !== onSale) refuse(`“${spuName}”已下架`)
    const wanted = asked.items.filter(item => item.skuId === skuId).reduce((sum, { count }) => sum + count, 0)
    if (stock < wanted) refuse(`“${spuName}”库存不足`)
    if (asked.deliveryType && !deliveryTypes.includes(asked.deliveryType)) refuse(`“${spuName}”不支持这种配送方式`)
    return { spuId, skuId, categoryId, cartId, spuName, picUrl, properties, price, count }
  })
  if (!lines.length) refuse('请选择商品')
  const { type, activityId } = activityOf(asked)
  if (activityId && lines.length > 1) refuse('活动商品请单独购买')
  const { skuId, count } = lines[0]!
  const offer = sellers.get(type)?.(member, { activityId, skuId, count, groupId: asked.combinationHeadId })
  const usePoint = (offer?.point ?? 0) * count
  return { type, activityId, usePoint, ...priceOf(lines, stepsOf(member, asked, offer)) }
}
