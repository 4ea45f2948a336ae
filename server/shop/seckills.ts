// Flash sales: few pieces of a goods, each day in one slot of the shop's day.
import { orderStatus, orderTypes } from '#core/order'
import { nextSlot, slotOn } from '#core/seckill'
import { sql } from '../database'
import { flag, id, list, record, text, whole } from '../fields'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { isOffered } from './ended'
import { countSales, lot, take } from './lots'
import { orderOf, orders } from './orders'
import { sellAs } from './prices'

/**
 * Times are text such as 08:00, so sorting them as text sorts them by the time of day, as long as
 * the hour has two digits.
 */
export const slots = records(
  'seckillConfig',
  { startTime: text(5), endTime: text(5), sliderPicUrls: list(text(500), 10) },
  { backup: false, order: sql`startTime` },
)
/**
 * A limit of 0 means no limit, as the sale below skips the check then.
 */
export const seckills = records(
  'seckillActivity',
  {
    name: text(50),
    spuId: id,
    configId: id.partOf('seckillConfig'),
    singleLimitCount: whole,
    totalLimitCount: whole,
    products: list(record({ ...lot, seckillPrice: whole }).required, 100),
    soldSince: whole,
    isEnded: flag,
  },
  { backup: false },
)

/** Those that the shop hasn't ended. */
export const seckillsNow = (house: Owner, where = sql`TRUE`) => seckills.find(house, sql`${isOffered} AND ${where}`)

const { seckill } = orderTypes
export const slotOf = (house: Owner, { configId }: { configId: number }) => slots.get(house, configId)
countSales(seckill, seckills, (house, activity, at) => slotOn(at, slotOf(house, activity)).startTime)

/** What somebody has bought of it since it began. */
const boughtBy = (member: Owner, activityId: number, since: number) =>
  orders
    .find(member, sql`activityId = ${activityId} AND type = ${seckill} AND createTime >= ${since}`)
    .filter(({ status }) => status !== orderStatus.closed)
    .flatMap(({ id }) => orderOf(member, id).items)
    .reduce((sum, { count }) => sum + count, 0)

// Any refusal here ends the sale before a price is answered. The pieces are taken last, after the
// time and both limits have been checked.
sellAs(seckill, (member, { activityId, skuId, count }) => {
  const house = houseOf(member)
  // An unknown or ended activity leaves the list empty, and the default then refuses.
  const [activity = refuse('活动不存在或已结束')] = seckillsNow(house, sql`id = ${activityId}`)
  const { startTime } = nextSlot(member.at, slotOf(house, activity))
  // A start that still lies ahead means that no slot is running now.
  if (startTime > member.at) refuse('现在不是秒杀时间')
  const { singleLimitCount, totalLimitCount } = activity
  if (singleLimitCount && count > singleLimitCount) refuse(`每单限购 ${singleLimitCount} 件`)
  // Counted from the start of this slot, without closed orders: with a limit of 4 and 3 bought
  // already, 2 more make 5 and are refused.
  if (totalLimitCount && boughtBy(member, activityId, startTime) + count > totalLimitCount)
    refuse(`每人限购 ${totalLimitCount} 件`)
  return { price: take(house, activity, startTime, { skuId, count }).seckillPrice }
})
