/*
 * Shows the slots of the flash sales and the activities running in them, open to anybody. The page
 * and the detail both build on told, which joins an activity to the times of one slot and counts
 * its stock from there. They differ in the slot they choose: slotOn for the page, nextSlot for the
 * detail.
 */
import { nextSlot, type SeckillActivity, slotOn } from '#core/seckill'
import { sql } from '../database'
import { id } from '../fields'
import type { Owner } from '../owner'
import { paging } from '../paging'
import { routes } from '../routes'
import { cards } from '../shop/cards'
import { left, sum } from '../shop/lots'
import { type seckills, seckillsNow, slotOf, slots } from '../shop/seckills'

/** As it is in one of its slots. */
function told(
  house: Owner,
  activity: ReturnType<typeof seckills.get>,
  times: ReturnType<typeof slotOn>,
): SeckillActivity {
  const { id, name, spuId, singleLimitCount, totalLimitCount } = activity
  // What is left depends on when the slot began, so the times must be settled before this is
  // called.
  const products = left(house, activity, times.startTime)
  const limits = { singleLimitCount, totalLimitCount }
  // The stock is summed over what is left, the total over the activity's own products.
  return { id, name, spuId, ...times, ...limits, stock: sum(products), totalStock: sum(activity.products), products }
}

export default routes(
  '/promotion',
  routes('/seckill-config', {
    'GET /list': {
      open: true,
      run: ({ house }) =>
        slots
          .find(house)
          .map(({ id, startTime, endTime, sliderPicUrls }) => ({ id, startTime, endTime, sliderPicUrls })),
    },
  }),
  routes('/seckill-activity', {
    'GET /page': {
      open: true,
      query: { ...paging, configId: id },
      // The slot's id is taken out of the query, so that page holds the paging alone.
      run: ({ house, query: { configId, ...page } }) =>
        cards(house, seckillsNow(house, sql`configId = ${configId}`), page, activity => {
          const { id, spuId, stock, totalStock, products } = told(
            house,
            activity,
            slotOn(house.at, slotOf(house, activity)),
          )
          // A card has room for one price, so it shows that of the cheapest product.
          const seckillPrice = Math.min(...products.map(({ seckillPrice }) => seckillPrice))
          return { id, spuId, stock, totalStock, seckillPrice }
        }),
    },
    'GET /get-detail': {
      open: true,
      query: { id },
      run({ house, query }) {
        const [activity] = seckillsNow(house, sql`id = ${query.id}`)
        // An activity that isn't found gives undefined, and so an answer without data.
        return activity && told(house, activity, nextSlot(house.at, slotOf(house, activity)))
      },
    },
  }),
)
