// Activities as lists show them: each with its goods.
import { onSale } from '#core/goods'
import type { Paged } from '#core/value'
import { whole } from '../fields'
import { spus } from '../modules/spu'
import type { Owner } from '../owner'

export const paging = { pageNo: whole, pageSize: whole.or(10) }

/** A page of those whose goods are on sale. The shop has dozens of activities, not thousands. */
export function cards<Activity extends { spuId: number }, Card>(
  house: Owner,
  activities: readonly Activity[],
  { pageNo, pageSize }: { pageNo: number; pageSize: number },
  card: (activity: Activity) => Card,
): Paged<Card> {
  const goods = spus.find(house, { id: activities.map(({ spuId }) => spuId), status: onSale })
  const all = activities.flatMap(activity => {
    const spu = goods.find(({ id }) => id === activity.spuId)
    return spu ? [{ activity, spu }] : []
  })
  const size = Math.min(Math.max(pageSize, 1), 100)
  const first = (Math.max(pageNo, 1) - 1) * size
  return {
    list: all.slice(first, first + size).map(({ activity, spu }) => {
      const { name, introduction, picUrl, marketPrice, stock } = spu
      return { stock, ...card(activity), name, introduction, picUrl, marketPrice, unitName: '件' }
    }),
    total: all.length,
  }
}
