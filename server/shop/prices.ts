// What an order asks for, and what that costs now. Features bring their steps of the price in their own modules.
import { deliveryTypes, onSale } from '#core/goods'
import { type PriceStep, type PriceStepName, priceOf } from '#core/price'
import { flag, id, list, oneOf, record, text, type Values, within } from '../fields'
import { skus, spus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'

const item = record({ skuId: id, count: within(1, 999).named('数量').required, cartId: id }).required

/** What the app sends to settle an order and to make it. */
export const asked = {
  items: list(item, 50).named('商品').required,
  /** 0 is none yet. */
  deliveryType: oneOf(0, deliveryTypes.express, deliveryTypes.pickUp).named('配送方式'),
  addressId: id,
  pickUpStoreId: id,
  receiverName: text(20),
  receiverMobile: text(20),
  /** Whether points pay as much of it as they can. */
  pointStatus: flag,
}
export type Asked = Values<typeof asked>

/** What a feature makes of somebody's order; nothing, where it has no part in it. It may refuse the order. */
type Maker = (member: Owner, asked: Asked) => PriceStep | undefined
const makers = new Map<PriceStepName, Maker>()
export const priceStep = (name: PriceStepName, maker: Maker) => void makers.set(name, maker)

/** The goods of an order with their price. Nobody but the shop says what they cost. */
export function settle(member: Owner, asked: Asked) {
  const house = houseOf(member)
  const lines = asked.items.map(({ skuId, count, cartId }) => {
    const { price, stock, properties, spuId } = skus.get(house, skuId)
    const { name: spuName, picUrl, categoryId, status, deliveryTypes } = spus.get(house, spuId)
    if (status !== onSale) refuse(`“${spuName}”已下架`)
    if (stock < count) refuse(`“${spuName}”库存不足`)
    if (asked.deliveryType && !deliveryTypes.includes(asked.deliveryType)) refuse(`“${spuName}”不支持这种配送方式`)
    return { spuId, skuId, categoryId, cartId, spuName, picUrl, properties, price, count }
  })
  if (!lines.length) refuse('请选择商品')
  return priceOf(lines, Object.fromEntries([...makers].map(([name, maker]) => [name, maker(member, asked)])))
}
