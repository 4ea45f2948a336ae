// Buying as a group. Who pays has a place in it; until it is complete nothing is sent, and when its time runs out
// everybody has his money back.
import { runAt } from '#core/activity'
import { type CombinationRecord, groupHours, groupStatus } from '#core/combination'
import { orderStatus, orderTypes, type TradeOrder } from '#core/order'
import { sql } from '../database'
import { due } from '../due'
import { flag, id, list, record, text, whole } from '../fields'
import { leaves } from '../leaves'
import { person } from '../member/users'
import { notice } from '../modules/notification'
import { spus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { raise } from '../room'
import { memberOf } from '../valued'
import { hold, listen } from './events'
import { cancelOrder, closeOrder, orders } from './orders'
import { sellAs } from './prices'

const { combination } = orderTypes
const { waiting, complete, failed } = groupStatus

export const combinations = records(
  'combinationActivity',
  {
    name: text(50),
    spuId: id,
    userSize: whole,
    startTime: whole,
    endTime: whole,
    isRenewed: flag,
    isEnded: flag,
    products: list(record({ skuId: id, combinationPrice: whole }).required, 100),
  },
  { backup: false, order: sql`id` },
)

/** Groups belong to the house: they go on without whoever opened them. */
export const groups = records(
  'combinationGroup',
  {
    activityId: id,
    spuName: text(100),
    picUrl: text(500),
    combinationPrice: whole,
    userSize: whole,
    status: whole,
    expireTime: whole,
    /** The first of them leads it. */
    people: list(record({ userId: id, orderId: id }).required, 1000),
  },
  { backup: false, index: ['status'] },
)
export type Group = ReturnType<typeof groups.get>

export const openGroups = (house: Owner, activityId: number) => groups.count(house, { activityId, status: waiting })

export function told(house: Owner, group: Group): CombinationRecord {
  const { id, activityId, spuName, picUrl, combinationPrice, userSize, status, expireTime, people } = group
  const { nickname, avatar } = person(house, people[0]?.userId ?? 0)
  const about = { id, activityId, spuName, picUrl, combinationPrice, userSize, status, expireTime }
  // people may leave the shop when all is done
  return { ...about, userCount: status === complete ? userSize : people.length, nickname, avatar }
}

/** Why nobody joins a group any more, by its status. */
const whyNotJoined: Record<number, string> = { [complete]: '该团已满员', [failed]: '该团已解散' }
const isIn = '你已经在这个团里了'

/** An order that can't be paid any more holds nothing back, and says why. */
function dismiss(house: Owner, groupId: number, why: string, whose = sql`TRUE`) {
  const late = sql`status = ${orderStatus.unpaid} AND type = ${combination} AND combinationRecordId = ${groupId}`
  for (const [member, { id }] of orders.ofAll(house, sql`${late} AND ${whose}`)) cancelOrder(member, id, why)
}

/** Whoever is in it has its page before him, maybe: he hears of it. */
function change(house: Owner, id: number, values: Partial<Pick<Group, 'people' | 'status'>>) {
  const { people, status } = groups.update(house, id, values)
  for (const { userId } of people) raise(house.db, userId, 'combinationGroup')
  if (status !== waiting) dismiss(house, id, whyNotJoined[status]!)
}

/** The group that somebody may join. */
function joined(member: Owner, id: number, activityId: number) {
  const group = groups.first(houseOf(member), { id, activityId }) ?? refuse('该团已解散')
  if (group.people.some(({ userId }) => userId === member.id)) refuse(isIn)
  const status = group.expireTime <= member.at && group.status === waiting ? failed : group.status
  if (status !== waiting) refuse(whyNotJoined[status]!)
  return group
}

sellAs(combination, (member, { activityId, skuId, groupId }) => {
  const activity = combinations.first(houseOf(member), { id: activityId }) ?? refuse('活动不存在或已结束')
  const { startTime, endTime } = runAt(activity, member.at)
  if (startTime > member.at) refuse('活动还没有开始')
  // whoever has opened a group has all its hours to complete it
  if (groupId) joined(member, groupId, activityId)
  else if (endTime <= member.at) refuse('活动不存在或已结束')
  const { combinationPrice } = activity.products.find(each => each.skuId === skuId) ?? refuse('该规格不参加活动')
  return { price: combinationPrice }
})

function open(member: Owner, { activityId, items: [item] }: TradeOrder) {
  const house = houseOf(member)
  const { userSize, products, spuId } = combinations.get(house, activityId)
  const { name: spuName, picUrl } = spus.get(house, spuId)
  const combinationPrice = products.find(({ skuId }) => skuId === item?.skuId)?.combinationPrice || item!.price
  const expireTime = member.at + groupHours * 3_600_000
  return groups.get(
    house,
    groups.create(house, { activityId, spuName, picUrl, combinationPrice, userSize, expireTime }),
  )
}

listen('combination', {
  orderMade(member, { id, type }, { combinationHeadId }) {
    if (type === combination) orders.move(member, id, {}, { combinationRecordId: combinationHeadId })
  },
  orderPaid(member, order) {
    if (order.type !== combination) return
    const { activityId, combinationRecordId } = order
    const { id, people, userSize } = combinationRecordId
      ? joined(member, combinationRecordId, activityId)
      : open(member, order)
    dismiss(houseOf(member), id, isIn, sql`owner = ${member.id}`)
    const all = [...people, { userId: member.id, orderId: order.id }]
    change(houseOf(member), id, { people: all, status: all.length < userSize ? waiting : complete })
    orders.move(member, order.id, {}, { combinationRecordId: id })
  },
  /** His place is free again, as long as that makes a difference. */
  orderClosed(member, { id, type, combinationRecordId }) {
    const house = houseOf(member)
    const group = type === combination && groups.first(house, { id: combinationRecordId, status: waiting })
    const left = group && group.people.filter(({ orderId }) => orderId !== id)
    if (!left || left.length === group.people.length) return
    change(house, group.id, { people: left, status: left.length ? waiting : failed })
    orders.move(member, id, {}, { combinationRecordId: 0 })
  },
})

hold('combination', (member, { type, combinationRecordId }) =>
  type === combination && groups.first(houseOf(member), { id: combinationRecordId, status: waiting })
    ? '待成团'
    : undefined,
)

due('group-buys', function* (house) {
  for (const { id } of groups.find(house, sql`status = ${waiting} AND expireTime <= ${house.at}`))
    yield () => {
      const group = groups.first(house, { id, status: waiting })
      if (!group) return
      change(house, id, { status: failed })
      const content = `“${group.spuName}”没有在 ${groupHours} 小时内凑满 ${group.userSize} 人，款项已退回`
      for (const { userId, orderId } of group.people) {
        closeOrder(memberOf(house, userId), orderId, '拼团未成功')
        notice(house, userId, { type: 'SYSTEM', title: '拼团未成功', content })
      }
    }
})

/** Nothing names him any more: what he had paid for is closed by then. */
leaves('combination', function* (user) {
  const house = houseOf(user)
  for (const { combinationRecordId } of orders.find(user, sql`type = ${combination} AND combinationRecordId > 0`))
    yield () => {
      const group = groups.first(house, { id: combinationRecordId })
      if (group) groups.update(house, group.id, { people: group.people.filter(({ userId }) => userId !== user.id) })
    }
})
