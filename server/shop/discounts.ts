// Time-limited discounts: what a variant costs for a while.
import { runAt } from '#core/activity'
import { type Sql, sql } from '../database'
import { flag, id, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { isOffered } from './ended'

const month = 30 * 86_400_000

/** They belong to the house. */
export const discounts = records(
  'discount',
  {
    skuId: id.partOf('sku'),
    price: whole,
    startTime: whole,
    endTime: whole,
    /** When its time is over, it begins anew. */
    isRenewed: flag,
    isEnded: flag,
  },
  {
    backup: false,
    steps: [
      // those that a shop began with ended for good after a month
      db => db.run(sql`UPDATE discount SET startTime = endTime - ${month}, isRenewed = TRUE`),
    ],
  },
)

export const startDiscount = (house: Owner, skuId: number, price: number) =>
  discounts.create(house, { skuId, price, startTime: house.at, endTime: house.at + month, isRenewed: true })

const isOn = (at: number) => sql`${isOffered} AND startTime <= ${at} AND (isRenewed OR endTime > ${at})`

/** The one that counts for a variant now: of several the cheapest, and none that is no cheaper than the variant itself. */
export function discountOf(house: Owner, sku: { id: number; price: number }) {
  const where = sql`skuId = ${sku.id} AND price < ${sku.price} AND ${isOn(house.at)}`
  const [found] = discounts.find(house, where, { order: sql`price, id`, limit: 1 })
  return found && { ...found, ...runAt(found, house.at) }
}

/** What one piece costs now. */
export const priceNow = (house: Owner, sku: { id: number; price: number }) => discountOf(house, sku)?.price ?? sku.price

/** Of a row of goods, the price that their card shows: the lowest discount that is to be had, else their own price. */
export const cardPrice = (at: number): Sql =>
  sql`coalesce((SELECT min(discount.price) FROM sku JOIN discount ON discount.owner = sku.owner AND skuId = sku.id
    WHERE sku.owner = spu.owner AND spuId = spu.id AND sku.stock > 0 AND discount.price < sku.price AND ${isOn(at)}),
    spu.price)`

/** The same of one row. */
export const cardPriceOf = (house: Owner, spuId: number) =>
  house.db.get<{ price: number }>(sql`SELECT ${cardPrice(house.at)} AS price FROM spu WHERE id = ${spuId}`)!.price
