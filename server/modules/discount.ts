/*
 * Takes discounts off the lines of an order, and tells for a list of goods which discounts and
 * rewards apply. Both go through the same discount module.
 */
import { id, list } from '../fields'
import { houseOf } from '../owner'
import { routes } from '../routes'
import { discountOf, priceNow } from '../shop/discounts'
import { priceStep } from '../shop/prices'
import { rewardFinder, shownReward } from '../shop/rewards'
import { skus, spus } from './spu'

priceStep('discount', member => ({ lines }) => ({
  lines: lines.map(line => {
    const price = priceNow(houseOf(member), { id: line.skuId, price: line.price })
    // Only the difference is taken off, so what payPrice has lost before stays off: at price 100,
    // discounted to 80, three pieces lower a payPrice of 290 by 60 to 230.
    return { ...line, payPrice: line.payPrice - (line.price - price) * line.count }
  }),
}))

const limited = 4

export default routes('/trade/order', {
  /** An entry for each goods that was asked for, also where nothing is taken off. */
  'GET /settlement-product': {
    open: true,
    query: { spuIds: list(id, 200) },
    run({ house, query: { spuIds } }) {
      // The categories are read in one query; goods that aren't found count as category 0 below.
      const categories = new Map(spus.find(house, { id: spuIds }).map(({ id, categoryId }) => [id, categoryId]))
      const findReward = rewardFinder(house)
      return spuIds.map(spuId => {
        const reward = findReward({ spuId, categoryId: categories.get(spuId) ?? 0 })
        return {
          id: spuId,
          skus: skus.find(house, { spuId }).flatMap(sku => {
            // Without a discount the empty object leaves promotionId undefined, and `flatMap`
            // drops the sku.
            const { id: promotionId, price: promotionPrice, endTime: promotionEndTime } = discountOf(house, sku) ?? {}
            return promotionId
              ? [{ id: sku.id, promotionType: limited, promotionId, promotionPrice, promotionEndTime }]
              : []
          }),
          ...(reward && { rewardActivity: shownReward(reward) }),
        }
      })
    },
  },
})
