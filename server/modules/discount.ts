import { sql } from '../database'
import { id, list, whole } from '../fields'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { priceStep } from '../shop/prices'
import { rewardFinder, shownReward } from '../shop/rewards'
import { skus, spus } from './spu'

/** What a variant costs until a time in milliseconds. They belong to the house. */
export const discounts = records('discount', { skuId: id.partOf('sku'), price: whole, endTime: whole })

const discountOf = (house: Owner, sku: { id: number; price: number }) =>
  discounts.first(house, sql`skuId = ${sku.id} AND endTime > ${house.at} AND price < ${sku.price}`)

/** What one piece costs now. */
export const priceNow = (house: Owner, sku: { id: number; price: number }) => discountOf(house, sku)?.price ?? sku.price

priceStep('discount', member => ({ lines }) => ({
  lines: lines.map(line => {
    const price = priceNow(houseOf(member), { id: line.skuId, price: line.price })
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
      const categories = new Map(spus.find(house, { id: spuIds }).map(({ id, categoryId }) => [id, categoryId]))
      const findReward = rewardFinder(house)
      return spuIds.map(spuId => {
        const reward = findReward({ spuId, categoryId: categories.get(spuId) ?? 0 })
        return {
          id: spuId,
          skus: skus.find(house, { spuId }).flatMap(sku => {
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
