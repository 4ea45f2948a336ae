/*
 * Holds the product categories of a house as a tree linked by `parentId`, and lists them, all or
 * by id, through open routes.
 */
import { sql } from '../database'
import { id, list, text } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { everybody } from '../sharing'

/** They belong to the house. */
export const categories = records(
  'productCategory',
  { parentId: id, name: text(20).required, picUrl: text(500) },
  { backup: false, order: sql`id`, shared: { with: everybody(), maker: [] } },
)

/** These categories and all that lie below them. */
export function withBelow(house: Owner, ids: readonly number[]): number[] {
  // Goes down one level per call until no children are found: if 2 and 3 lie below 1 and nothing
  // lies below them, [1] becomes [1, 2, 3]. An empty list is answered without a query.
  const below = ids.length ? categories.find(house, { parentId: [...ids] }).map(({ id }) => id) : []
  return below.length ? [...ids, ...withBelow(house, below)] : [...ids]
}

export default routes('/product/category', {
  'GET /list': { open: true, reads: ['productCategory'], run: ({ house }) => categories.find(house) },
  'GET /list-by-ids': {
    open: true,
    query: { ids: list(id, 200) },
    run: ({ house, query }) => categories.find(house, { id: query.ids }),
  },
})
