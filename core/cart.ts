import type { Sku, Spu } from './goods'

/** One variant in somebody's cart, with its price as it is now. */
export interface CartItem {
  id: number
  count: number
  selected: boolean
  sku: Sku
  /** Of a variant that is sold out its stock is 0. */
  spu: Spu
}
