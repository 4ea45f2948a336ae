/*
 * Answers the routes for buying in groups: the activities on offer, the groups formed in them, and
 * a member's own orders in such groups. Activities and groups belong to the house and orders to
 * the member. The open routes therefore read from the house, and two of them use the member, if
 * there is one, to add his order to a group. What still runs is judged by the house's time,
 * `house.at`.
 */
import { isRunning, runAt } from '#core/activity'
import {
  type CombinationActivity,
  type CombinationRecord,
  type CombinationRecordDetail,
  type CombinationRecordSummary,
  groupStatus,
} from '#core/combination'
import { orderTypes } from '#core/order'
import type { Paged } from '#core/value'
import { sql } from '../database'
import { id, whole } from '../fields'
import { person } from '../member/users'
import type { Owner } from '../owner'
import { paging } from '../paging'
import { routes } from '../routes'
import { cards } from '../shop/cards'
import { combinations, type Group, groups, told } from '../shop/combinations'
import { orders } from '../shop/orders'

/**
 * `status` is the flag `isEnded` as a number, 0 for false and 1 for true. What `runAt` works out
 * for the present moment is spread last, so it wins over a field of the same name.
 */
function activityOf(house: Owner, activity: ReturnType<typeof combinations.get>): CombinationActivity {
  const { id, name, spuId, userSize, products, isEnded } = activity
  return { id, name, spuId, status: Number(isEnded), userSize, products, ...runAt(activity, house.at) }
}

/** Of the one who asks, where he is in it. */
function ownOrder({ people }: Group, user: Owner | undefined) {
  // The open routes may have no user; the missing id then matches nobody, and spreading the
  // undefined result adds no `orderId`.
  const own = people.find(({ userId }) => userId === user?.id)
  return own && { orderId: own.orderId }
}

export default routes(
  '/promotion',
  routes('/combination-activity', {
    'GET /page': {
      open: true,
      query: paging,
      run({ house, query }) {
        const all = combinations.find(house).map(activity => activityOf(house, activity))
        const running = all.filter(activity => isRunning(activity, house.at))
        // The list is narrowed to running activities before `cards` gets it together with the page
        // asked for. In place of its products each card has the lowest price among them: 1990 and
        // 1590 give 1590.
        return cards(house, running, query, ({ products, ...activity }) => ({
          ...activity,
          combinationPrice: Math.min(...products.map(({ combinationPrice }) => combinationPrice)),
        }))
      },
    },
    'GET /get-detail': {
      open: true,
      query: { id },
      run({ house, query }) {
        const activity = combinations.first(house, query)
        return activity && activityOf(house, activity)
      },
    },
  }),
  routes('/combination-record', {
    /** Those that others can join run out first. */
    'GET /get-head-list': {
      open: true,
      query: { activityId: id, status: whole, count: whole.or(10) },
      run({ user, house, query: { activityId, status, count } }): CombinationRecord[] {
        // Only waiting groups are held to their expiry: one that is still stored as waiting but
        // past its time is left out. For any other status the time doesn't matter.
        const isOpen = sql`(status <> ${groupStatus.waiting} OR expireTime > ${house.at})`
        const where = sql`status = ${status} AND activityId = ${activityId} AND ${isOpen}`
        // Keeps the number of groups between 1 and 50: a count of 0 becomes 1, and 500 becomes 50.
        const limit = Math.min(Math.max(count, 1), 50)
        return groups.find(house, where, { order: sql`expireTime, id`, limit }).map(group => ({
          ...told(house, group),
          ...ownOrder(group, user),
        }))
      },
    },
    'GET /get-detail': {
      open: true,
      query: { id },
      run({ user, house, query }): CombinationRecordDetail | undefined {
        const group = groups.first(house, query)
        if (!group) return undefined
        // `memberRecords` leaves out the first of the people. Its ids are mere positions in the
        // list, not stored ones: the second person gets 1.
        return {
          headRecord: told(house, group),
          memberRecords: group.people
            .slice(1)
            .map(({ userId }, i) => ({ id: i + 1, avatar: person(house, userId).avatar })),
          ...ownOrder(group, user),
        }
      },
    },
    /** The groups that somebody is in, or was in when their time ran out. */
    'GET /page': {
      query: { ...paging, status: whole.or(-1) },
      run({ user, house, query: { status, ...page } }): Paged<CombinationRecord> {
        // Only paid orders that name a group are taken. A negative status, which is the default,
        // makes the first half of the OR true, so groups of every status pass.
        const among = sql`type = ${orderTypes.combination} AND payTime > 0 AND combinationRecordId > 0
          AND (${status < 0} OR combinationRecordId IN (SELECT id FROM combinationGroup WHERE status = ${status}))`
        const { list, total } = orders.page(user, page, among)
        return {
          list: list.map(({ id, combinationRecordId }) => ({
            ...told(house, groups.get(house, combinationRecordId)),
            orderId: id,
          })),
          total,
        }
      },
    },
    'GET /get-summary': {
      open: true,
      run({ house }): CombinationRecordSummary {
        // Seven groups are enough for seven avatars, since each has at least one person. Reversing
        // puts the last of a group's people first.
        const latest = groups.find(house, sql`people <> '[]'`, { limit: 7 }).flatMap(({ people }) => people.reverse())
        // Without any groups the sum is NULL, which `coalesce` turns into 0. Somebody who is in
        // two groups counts twice.
        const { userCount } = house.db.get<{ userCount: number }>(
          sql`SELECT coalesce(sum(json_array_length(people)), 0) AS userCount FROM combinationGroup`,
        )!
        return { userCount, avatars: latest.slice(0, 7).map(({ userId }) => person(house, userId).avatar) }
      },
    },
  }),
)
