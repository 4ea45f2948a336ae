// Activities as lists show them: each with its goods.
import { onSale } from '#core/goods'
import type { Paged } from '#core/value'
import { spus } from '../modules/spu'
import type { Owner } from '../owner'
import { type Page, placeOf } from '../paging'
import { cardPriceOf } from './discounts'

/** A page of those whose goods are on sale. The shop has dozens of activities, not thousands. */
export function cards<Activity extends { spuId: number }, Card>(
  house: Owner,
  activities: readonly Activity[],
  asked: Page,
  card: (activity: Activity) => Card,
): Paged<Card> {
  const goods = spus.find(house, { id: activities.map(({ spuId }) => spuId), status: onSale })
  const all = activities.flatMap(activity => {
    const spu = goods.find(({ id }) => id === activity.spuId)
    return spu ? [{ activity, spu }] : []
  })
  const { limit, offset } = placeOf(asked)
  return {
    list: all.slice(offset, offset + limit).map(({ activity, spu }) => {
      const { id, name, introduction, picUrl, stock } = spu
      const marketPrice = cardPriceOf(house, id) // as the activity's page says, what they cost without it
      return { stock, ...card(activity), name, introduction, picUrl, marketPrice, unitName: '件' }
    }),
    total: all.length,
  }
}
