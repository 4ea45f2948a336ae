import { deliveryTypes, onSale } from '#core/goods'
import { lookUp } from '#core/value'
import { sql } from '../database'
import { flag, id, list, oneOf, record, text, whole } from '../fields'
import type { Owner } from '../owner'
import { paging, placeOf } from '../paging'
import { records } from '../records'
import { routes } from '../routes'
import { everybody } from '../sharing'
import { noteLook } from '../shop/footprints'
import { withBelow } from './category'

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
  { shared: { with: everybody(), maker: [] } },
)

export const skus = records(
  'sku',
  {
    spuId: id.partOf('spu'),
    properties,
    price: whole,
    marketPrice: whole,
    stock: whole,
  },
  { order: sql`id`, shared: { maker: [] } },
)

/** As lists show them: with their variants, without the long text. */
function forList(house: Owner, found: ReturnType<typeof spus.find>) {
  const variants = skus.find(house, { spuId: found.map(({ id }) => id) })
  return found.map(({ description: _, ...spu }) => ({ ...spu, skus: variants.filter(({ spuId }) => spuId === spu.id) }))
}

const ids = list(id, 200)
const orders = {
  price: [sql`price, id`, sql`price DESC, id`],
  salesCount: [sql`salesCount, id`, sql`salesCount DESC, id`],
  createTime: [sql`id`, sql`id DESC`],
} as const
/** What is to be had comes first. */
const shopsOrder = sql`stock <= 0, id`

export default routes('/product/spu', {
  'GET /page': {
    open: true,
    reads: ['spu', 'sku', 'productCategory'],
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
      const within = withBelow(house, categoryId ? [categoryId] : categoryIds)
      const word = keyword.trim().toLowerCase()
      const where = sql`status = ${onSale}
        AND (${!within.length} OR categoryId IN ${within})
        AND (${!ids.length} OR id IN ${ids})
        AND instr(lower(name || ' ' || introduction), ${word})`
      const order = lookUp(orders, sortField)?.[sortAsc ? 0 : 1] ?? shopsOrder
      const found = spus.find(house, where, { order, ...placeOf(asked) })
      return { list: forList(house, found), total: spus.count(house, where) }
    },
  },
  'GET /list-by-ids': {
    open: true,
    query: { ids },
    run: ({ house, query }) => forList(house, spus.find(house, { id: query.ids, status: onSale })),
  },
  /** No data says that it is gone, or off the shelf. */
  'GET /get-detail': {
    open: true,
    query: { id },
    run({ user, house, query }) {
      const spu = spus.first(house, { id: query.id, status: onSale })
      if (spu && user) noteLook(user, spu.id)
      return spu && { ...spu, skus: skus.find(house, { spuId: spu.id }) }
    },
  },
})
