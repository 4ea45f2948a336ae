import { deliveryTypes, onSale } from '#core/goods'
import { sql } from '../database'
import { id, list, oneOf, record, text, whole } from '../fields'
import { records } from '../records'
import { routes } from '../routes'
import { everybody } from '../sharing'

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

export default routes('/product/spu')
