// Goods that are had for points, some with money beside them.
import { isRunning, runAt } from '#core/activity'
import { orderTypes } from '#core/order'
import { sql } from '../database'
import { flag, id, list, record, text, whole } from '../fields'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { listen } from './events'
import { points } from './ledgers'
import { countSales, lot, take } from './lots'
import { sellAs } from './prices'

/**
 * Sells goods for points through the shop's usual order. While an order is settled, the seller
 * checks the activity, its limits and the member's points, and its offer sets the price. The
 * points themselves are booked when the order is made and given back when it closes.
 */
export const pointActivities = records(
  'pointActivity',
  {
    name: text(50),
    spuId: id,
    startTime: whole,
    endTime: whole,
    isRenewed: flag,
    isEnded: flag,
    /** Of one order, as a variant's `count`; 0 is no limit. */
    singleLimitCount: whole,
    products: list(record({ ...lot, point: whole, price: whole, count: whole }).required, 100),
    soldSince: whole,
  },
  { backup: false, order: sql`id` },
)

/** Those that are on, with the time when each began. */
export const pointActivitiesNow = (house: Owner, where: { id?: number } = {}) =>
  pointActivities
    .find(house, where)
    .map(activity => ({ activity, ...runAt(activity, house.at) }))
    .filter(times => isRunning(times, house.at))

const { point } = orderTypes
countSales(point, pointActivities, (_house, activity, at) => runAt(activity, at).startTime)

sellAs(point, (member, { activityId, skuId, count }) => {
  const house = houseOf(member)
  // `refuse` is a default value, so it runs only when no running activity was found.
  const [{ activity, startTime } = refuse('活动不存在或已结束')] = pointActivitiesNow(house, { id: activityId })
  const product = take(house, activity, startTime, { skuId, count })
  // A limit of 0 is skipped. With 0 for the activity and 3 for the variant, 4 pieces are refused.
  for (const most of [activity.singleLimitCount, product.count]) if (most && count > most) refuse(`每单限兑 ${most} 件`)
  const wanted = product.point * count
  if (points.of(member) < wanted) refuse(`积分不足，需要 ${wanted} 积分`)
  return product
})

listen('point goods', {
  orderMade(member, { id, usePoint }) {
    // Points go when the order is made, not when it is paid.
    if (usePoint) points.book(member, { amount: -usePoint, title: '积分兑换', event: `exchange ${id}` })
  },
  orderClosed(member, { id, usePoint }) {
    // They come back in one sum with the closing, not line by line.
    if (usePoint) points.book(member, { amount: usePoint, title: '退回兑换积分', event: `undo exchange ${id}` })
  },
})
