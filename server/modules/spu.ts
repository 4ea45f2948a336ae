/*
 * Keeps the goods of the house and their variants, and serves the open routes by which the shop
 * searches, lists and shows them. A search builds one SQL condition from status, categories, ids
 * and words, uses it for both the page and the total, and then adds the variants. The details also
 * carry the prices of the moment and note the visit of a user who is signed in. Only goods on sale
 * are given out by these routes.
 */
import { deliveryTypes, onSale } from '#core/goods'
import { lookUp } from '#core/value'
import { type Sql, sql } from '../database'
import { flag, id, list, oneOf, record, text, whole } from '../fields'
import type { Owner } from '../owner'
import { paging, placeOf } from '../paging'
import { records } from '../records'
import { routes } from '../routes'
import { everybody } from '../sharing'
import { cardPrice, cardPriceOf, priceNow } from '../shop/discounts'
import { noteLook } from '../shop/footprints'
import { categories, withBelow } from './category'

/** What makes a variant. */
export const properties = list(record({ propertyName: text(50), valueName: text(50) }).required, 5)

/** Goods belong to the house. What follows from their variants is written by `shop/stock`. */
export const spus = records(
  'spu',
  {
    name: text(100).required,
    introduction: text(200),
    description: text(50_000),
    picUrl: text(500),
    sliderPicUrls: list(text(500), 20),
    categoryId: id,
    status: oneOf(onSale, 0),
    deliveryTypes: list(oneOf(deliveryTypes.express, deliveryTypes.pickUp), 2),
    price: whole,
    marketPrice: whole,
    stock: whole,
    salesCount: whole,
  },
  { backup: false, shared: { with: everybody(), maker: [] } },
)

/**
 * Ordered by id, so the variants of a product keep their places whatever changes in price or
 * stock.
 */
export const skus = records(
  'sku',
  {
    spuId: id.partOf('spu'),
    properties,
    price: whole,
    marketPrice: whole,
    stock: whole,
  },
  { backup: false, order: sql`id`, shared: { maker: [] } },
)

/** As lists show them: with their variants, without the long text. */
function forList(house: Owner, found: ReturnType<typeof spus.find>) {
  // One query gets the variants of all goods on the page, which are then handed out by `spuId`,
  // instead of one query for each product.
  const variants = skus.find(house, { spuId: found.map(({ id }) => id) })
  return found.map(({ description: _, ...spu }) => ({ ...spu, skus: variants.filter(({ spuId }) => spuId === spu.id) }))
}

/** What can be told of goods with this word: in their name or introduction, their variants, or the categories above them. */
function has(house: Owner, word: string): Sql {
  // `instr` minds upper and lower case, so `word` must come in lower case, as `hasAll` gives it.
  const named = categories.find(house, sql`instr(lower(name), ${word})`).map(({ id }) => id)
  // The space between name and introduction keeps a word from matching across the seam: a name
  // ending in "tea" and an introduction beginning with "pot" don't match "teapot".
  return sql`(instr(lower(name || ' ' || introduction), ${word}) OR categoryId IN ${withBelow(house, named)}
    OR EXISTS (SELECT 1 FROM sku, json_each(properties) AS property
      WHERE sku.owner = spu.owner AND spuId = spu.id AND instr(lower(property.value ->> 'valueName'), ${word})))`
}
/** Every word of a search, in whichever order. */
const hasAll = (house: Owner, keyword: string) =>
  [...new Set(keyword.toLowerCase().split(/\s+/))]
    .filter(Boolean)
    .reduce((all, word) => sql`${all} AND ${has(house, word)}`, sql`TRUE`)

const ids = list(id, 200)
/**
 * Each pair holds the ascending order first, then the descending one. Ids stand in for the time of
 * creation, and they also settle equal sales, so that pages don't overlap.
 */
const orders = {
  salesCount: [sql`salesCount, id`, sql`salesCount DESC, id`],
  createTime: [sql`id`, sql`id DESC`],
} as const
/** What is to be had comes first. */
const shopsOrder = sql`stock <= 0, id`
function orderOf({ at }: Owner, sortField: string, sortAsc: boolean) {
  // Sorts by the price at the caller's moment, discounts included, not by the stored `price`.
  // Other fields are looked up in `orders`, and an unknown or empty one falls back to
  // `shopsOrder`.
  if (sortField === 'price') return sortAsc ? sql`${cardPrice(at)}, id` : sql`${cardPrice(at)} DESC, id`
  return lookUp(orders, sortField)?.[sortAsc ? 0 : 1] ?? shopsOrder
}

export default routes('/product/spu', {
  'GET /page': {
    open: true,
    query: {
      ...paging,
      categoryId: id,
      categoryIds: ids,
      ids,
      keyword: text(100),
      sortField: text(20),
      sortAsc: flag,
    },
    run({ house, query: { categoryId, categoryIds, ids, keyword, sortField, sortAsc, ...asked } }) {
      // A single `categoryId` wins over `categoryIds`. Categories below the chosen ones count as
      // well.
      const within = withBelow(house, categoryId ? [categoryId] : categoryIds)
      // An empty list of categories or ids makes its own condition true. Without that, `IN` an
      // empty list would find nothing at all.
      const where = sql`status = ${onSale}
        AND (${!within.length} OR categoryId IN ${within})
        AND (${!ids.length} OR id IN ${ids})
        AND ${hasAll(house, keyword)}`
      const order = orderOf(house, sortField, sortAsc)
      const found = spus.find(house, where, { order, ...placeOf(asked) })
      return { list: forList(house, found), total: spus.count(house, where) }
    },
  },
  'GET /list-by-ids': {
    open: true,
    query: { ids },
    // Goods that are off the shelf are left out, so the answer can be shorter than the list of
    // ids.
    run: ({ house, query }) => forList(house, spus.find(house, { id: query.ids, status: onSale })),
  },
  /** No data says that it is gone, or off the shelf. */
  'GET /get-detail': {
    open: true,
    query: { id },
    run({ user, house, query }) {
      const spu = spus.first(house, { id: query.id, status: onSale })
      // The route is open, so there may be no user; a look is noted only for somebody signed in
      // and goods that were found.
      if (spu && user) noteLook(user, spu.id)
      if (!spu) return undefined
      const variants = skus.find(house, { spuId: spu.id }).map(sku => ({ ...sku, priceNow: priceNow(house, sku) }))
      return { ...spu, priceNow: cardPriceOf(house, spu.id), skus: variants }
    },
  },
})
