// Goods that are had for points, some with money beside them. Amounts are fen.

export interface PointActivity {
  id: number
  name: string
  spuId: number
  /** Those of the variant that takes the fewest points. */
  point: number
  price: number
  /** What is left. */
  stock: number
  /** Of one order; 0 is no limit. */
  singleLimitCount: number
  products: { skuId: number; point: number; price: number; stock: number; count: number }[]
}
