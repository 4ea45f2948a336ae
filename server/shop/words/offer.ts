/*
 * Brings the shop's discounts, group-buys, flash sales, point goods, rewards and coupons into one
 * form, so that they can be listed, ended and resumed alike. Each kind joins its records to a
 * function that describes a row. allOffers numbers the rows within their kind, lineOf prints them,
 * and put leads a typed number back to its kind and row. Nothing is kept between calls: the
 * records are read again each time.
 */
import { runAt, type Times } from '#core/activity'
import { variantText } from '#core/goods'
import { yuanText } from '#core/money'
import { worthText } from '#core/order'
import { localTime } from '#core/zone'
import { sql } from '../../database'
import { skus, spus } from '../../modules/spu'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { combinations, openGroups } from '../combinations'
import { couponTemplates } from '../coupons'
import { discounts } from '../discounts'
import { pointActivities } from '../pointGoods'
import { rewards } from '../rewards'
import { seckills, slotOf } from '../seckills'
import type { Words } from '../words'

interface About {
  name: string
  /** When it is on, if it isn't ended. */
  when: string
  /** What its variants cost, where it has prices of its own. */
  prices?: { skuId: number; text: string }[]
  /** What goes on though it is ended. */
  rest?: string
}
/**
 * The least that records must be able to do to serve as a kind.
 */
interface Kind<Row> {
  find(house: Owner, where: object, how: object): Row[]
  update(house: Owner, id: number, values: { isEnded: boolean }): unknown
}
/**
 * Row is inferred from the records, so each description below is checked against its own kind of
 * row.
 */
const kind = <Row extends { id: number; isEnded: boolean }>(
  records: Kind<Row>,
  about: (house: Owner, row: Row) => About,
) => ({
  // The order by id matters: allOffers makes the typed numbers from the position in this list, so
  // another order would make a number mean another offer.
  all: (house: Owner) =>
    records
      .find(house, {}, { order: sql`id` })
      .map(row => ({ id: row.id, isEnded: row.isEnded, ...about(house, row) })),
  put: (house: Owner, id: number, isEnded: boolean) => void records.update(house, id, { isEnded }),
})

function timeText(house: Owner, offer: Times & { isRenewed: boolean }) {
  // isEnded is set to false so that the times come out as if the offer were running. Whether the
  // shop has ended it is for lineOf to show.
  const { startTime, endTime } = runAt({ ...offer, isEnded: false }, house.at)
  const text = (time: number) => localTime(time, house.zone).slice(0, 16).replace('T', ' ')
  // The start belongs to the offer and the end doesn't. With times 1000 and 2000, it is still to
  // start at 999, is on from 1000 to 1999, and is over at 2000.
  if (startTime > house.at) return `${text(startTime)} 开始`
  if (endTime <= house.at) return '已过期'
  return `到 ${text(endTime)}${offer.isRenewed ? '，然后重新开始' : ''}`
}
const fen = (amount: number) => yuanText(amount / 100)

/** By what the shop calls them. */
const kinds = {
  折扣: kind(discounts, (house, { skuId, price, ...times }) => {
    // A discount belongs to one variant, so its name is put together from the goods and that
    // variant.
    const { spuId, properties } = skus.get(house, skuId)
    const name = `${spus.get(house, spuId).name} ${variantText(properties)}`.trim()
    return { name, when: timeText(house, times), prices: [{ skuId, text: fen(price) }] }
  }),
  拼团: kind(combinations, (house, { id, name, products, ...times }) => {
    const open = openGroups(house, id)
    // With no open groups, open is 0, and spreading it adds no rest.
    return {
      ...{ name, when: timeText(house, times) },
      prices: products.map(({ skuId, combinationPrice }) => ({ skuId, text: fen(combinationPrice) })),
      ...(open && { rest: `还有 ${open} 个团没有成团，照常进行` }),
    }
  }),
  秒杀: kind(seckills, (house, { name, products, configId }) => {
    // The times come from the slot that configId points to and hold for every day, so timeText
    // isn't used here.
    const { startTime, endTime } = slotOf(house, { configId })
    const prices = products.map(({ skuId, seckillPrice }) => ({ skuId, text: fen(seckillPrice) }))
    return { name, when: `每天 ${startTime}-${endTime}`, prices }
  }),
  积分: kind(pointActivities, (house, { name, products, ...times }) => ({
    ...{ name, when: timeText(house, times) },
    prices: products.map(({ skuId, price, point }) => ({ skuId, text: worthText(price, point) })),
  })),
  满减: kind(rewards, (house, { title, ...times }) => ({ name: title, when: timeText(house, times) })),
  优惠券: kind(couponTemplates, (house, { name, validStartTime: startTime, validEndTime: endTime, isRenewed }) => ({
    ...{ name, when: timeText(house, { startTime, endTime, isRenewed }) },
  })),
}
type Name = keyof typeof kinds

/** Each with a number that can be typed: "拼团3" is the third group-buy. New ones come to the end, and none is ever deleted. */
const allOffers = (house: Owner) =>
  Object.entries(kinds).flatMap(([name, { all }]) =>
    all(house).map((offer, i) => ({ ...offer, no: `${name}${i + 1}` })),
  )
type Offer = ReturnType<typeof allOffers>[number]

/** "¥62.00", or "2 公斤 ¥62.00、4 公斤 ¥97.00" where its variants differ. */
function priceText(house: Owner, prices: NonNullable<About['prices']>) {
  // One text for all variants is printed once, without naming them. With no prices this gives
  // undefined, which lineOf drops.
  if (new Set(prices.map(({ text }) => text)).size < 2) return prices[0]?.text
  // first with a fallback lets the line be printed even when the variant is no longer found.
  const variantOf = (skuId: number) => variantText(skus.first(house, { id: skuId })?.properties ?? [])
  return prices.map(({ skuId, text }) => `${variantOf(skuId)} ${text}`).join('、')
}
/**
 * Takes the house first so that the result can be handed to map. rest is printed only for an ended
 * offer.
 */
const lineOf =
  (house: Owner) =>
  ({ no, name, when, isEnded, rest, prices = [] }: Offer) =>
    [no, name, isEnded ? '已停' : when, isEnded && rest, priceText(house, prices)].filter(Boolean).join('  ')

/** Offers with a price of their own for this variant, which doesn't follow when its own changes. */
export const pricesBeside = (house: Owner, id: number) =>
  allOffers(house)
    .filter(({ prices = [] }) => prices.some(({ skuId }) => skuId === id))
    .map(lineOf(house))

/** "拼团3 折扣1" */
function put(house: Owner, said: string, isEnded: boolean) {
  // A space before the number is allowed and none is needed after it: "拼团 3折扣1" gives "拼团3" and
  // "折扣1".
  const named = [...said.matchAll(/([^\s\d]+)\s*(\d+)/g)].map(([, name = '', id]) => `${name}${id}`)
  // All are looked up before the first is changed, so one unknown number refuses the whole request
  // with nothing written.
  const found = named.map(no => allOffers(house).find(offer => offer.no === no) ?? refuse(`没有活动 ${no}`))
  if (!found.length) refuse(`没有活动 ${said}。npm run shop offers 列出所有活动`)
  // Without its digits, no is the key in kinds from which allOffers built it. The id is the row's
  // own and may differ from the typed number.
  for (const { no, id } of found) kinds[no.replace(/\d+$/, '') as Name].put(house, id, isEnded)
  // Read again so that the lines show the new state. Ending or resuming moves no offer within its
  // kind, so the numbers still fit.
  return allOffers(house)
    .filter(({ no }) => named.includes(no))
    .map(lineOf(house))
}

export default {
  words: {
    offers: { does: '列出折扣、活动和优惠券，以及它们自己的价格', run: house => allOffers(house).map(lineOf(house)) },
    end: {
      asks: '<活动号>',
      does: '停掉活动，例如 end 拼团3：不再自动开始，已经开的团照常进行',
      run: (house, said) => put(house, said, true),
    },
    resume: {
      asks: '<活动号>',
      does: '恢复停掉的活动',
      run: (house, said) => put(house, said, false),
    },
  },
} satisfies Words
