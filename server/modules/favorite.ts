/*
 * Keeps the goods that a person marked as favorites and shows them, and the goods they have looked
 * at, in pages of the same form. Marks belong to the user and hold little more than a product id;
 * names, pictures and prices are read from the house at each request, so a page follows later
 * changes. Both lists share goodsPage and unmark.
 */
import { id, list } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { priceNow } from '../shop/discounts'
import { footprints } from '../shop/footprints'
import { skus, spus } from './spu'

/**
 * One mark for each product and owner.
 */
const favorites = records('favorite', { spuId: id.about('spu') }, { backup: false, unique: ['spuId'] })

/** A page of goods that somebody keeps or has seen, each as it is now. */
function goodsPage(house: Owner, user: Owner, marks: typeof favorites, asked: object) {
  const { list, total } = marks.page(user, { ...asked })
  return {
    list: list.map(({ id, spuId }) => {
      const { name: spuName, picUrl, introduction } = spus.get(house, spuId)
      // The lowest present price among the product's variants: 30 and 25 give 25.
      const price = Math.min(...skus.find(house, { spuId }).map(sku => priceNow(house, sku)))
      return { id, spuId, spuName, picUrl, price, introduction }
    }),
    total,
  }
}
function unmark(user: Owner, marks: typeof favorites, spuId: number[]) {
  // Takes a list of product ids; those without a mark are passed over silently.
  for (const { id } of marks.find(user, { spuId })) marks.remove(user, id)
}

export default routes(
  '/product',
  routes('/favorite', {
    'GET /page': {
      query: favorites.asked,
      run: ({ house, user, query }) => goodsPage(house, user, favorites, query),
    },
    'GET /exits': { query: { spuId: id }, run: ({ user, query }) => favorites.count(user, query) > 0 },
    'POST /create': {
      body: { spuId: id },
      // A second tap gets the id of the mark that is there, instead of running into the unique
      // spuId.
      run: ({ user, body }) => favorites.first(user, body)?.id ?? favorites.create(user, body),
    },
    'DELETE /delete': { body: { spuId: id }, run: ({ user, body }) => unmark(user, favorites, [body.spuId]) },
  }),
  routes('/browse-history', {
    'GET /page': {
      query: footprints.asked,
      run: ({ house, user, query }) => goodsPage(house, user, footprints, query),
    },
    'DELETE /delete': {
      body: { spuIds: list(id, 200) },
      run: ({ user, body }) => unmark(user, footprints, body.spuIds),
    },
    'DELETE /clean': {
      // The history may be long, so it is removed in steps, and the answer is true only after they
      // have all been awaited.
      prepare: async ({ user, steps }) => {
        await steps(footprints.removals(user, footprints.ids(user)))
        return () => true
      },
    },
  }),
)
