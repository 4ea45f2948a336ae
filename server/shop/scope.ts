// For which goods a coupon or an activity counts.
import { offerScopes } from '#core/coupon'
import { withBelow } from '../modules/category'
import type { Owner } from '../owner'

interface Goods {
  spuId: number
  categoryId: number
}

/** Tells whether goods are meant: those that are named, or all in the named categories and below them. */
export function scopeOf(house: Owner, scope: number, ids: readonly number[]): (goods: Goods) => boolean {
  if (scope === offerScopes.goods) return ({ spuId }) => ids.includes(spuId)
  if (scope !== offerScopes.categories) return () => true
  const all = withBelow(house, ids)
  return ({ categoryId }) => all.includes(categoryId)
}
