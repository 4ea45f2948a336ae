/*
 * Shows the running point activities to anybody, as a page of cards or singly by id. Both routes
 * put what pointActivitiesNow finds through told, which takes the products left since the start
 * time and derives the headline price and the stock from them.
 */
import type { PointActivity } from '#core/pointActivity'
import { id } from '../fields'
import type { Owner } from '../owner'
import { paging } from '../paging'
import { routes } from '../routes'
import { cards } from '../shop/cards'
import { left, sum } from '../shop/lots'
import { pointActivitiesNow } from '../shop/pointGoods'

const told =
  (house: Owner) =>
  ({ activity, startTime }: ReturnType<typeof pointActivitiesNow>[number]): PointActivity => {
    const { id, name, spuId, singleLimitCount } = activity
    const products = left(house, activity, startTime)
    // Fewer points win, and money decides only between equal points: 100 points and 5 come before
    // 200 points and 0. The copy is sorted because sort would reorder the products that are
    // returned below.
    const [cheapest] = [...products].sort((a, b) => a.point - b.point || a.price - b.price)
    // An activity without products shows 0 for both.
    const { point = 0, price = 0 } = cheapest ?? {}
    return { id, name, spuId, point, price, stock: sum(products), singleLimitCount, products }
  }

export default routes('/promotion/point-activity', {
  'GET /page': {
    open: true,
    query: paging,
    run: ({ house, query }) => cards(house, pointActivitiesNow(house).map(told(house)), query, activity => activity),
  },
  /** No data says that it is over. */
  'GET /get-detail': {
    open: true,
    query: { id },
    run: ({ house, query }) => pointActivitiesNow(house, query).map(told(house))[0],
  },
})
