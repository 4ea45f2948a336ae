// What the commission pages show: a member's records, his team, and who earns most.
import {
  type BrokerageRecord,
  type BrokerageUserChildSummary,
  type BrokerageUserRank,
  type BrokerageUserSummary,
  type BrokerageWithdraw,
  recordStatus,
  recordStatusNames,
  withdrawStatus,
} from '#core/commission'
import { addDays, type DateTime } from '#core/date'
import { lookUp, type Paged } from '#core/value'
import { type Sql, sql } from '../database'
import { text, whole } from '../fields'
import { houseId, houseOf, type Owner } from '../owner'
import { type Page, paging, placeOf } from '../paging'
import { commission } from './ledgers'
import { whoBrought } from './promoters'
import { createdBetween } from './range'

/**
 * `found` is wrapped whole, so `order` can name the aliases it selects, such as
 * brokerageUserCount, and the total counts its rows before the page is cut. The orders passed here
 * end in id, so rows that tie don't change places between pages.
 */
function pageOf<Row>({ db }: Owner, found: Sql, order: Sql, asked: Page): Paged<Row> {
  const { limit, offset } = placeOf(asked)
  return {
    list: db.all<Row>(sql`SELECT * FROM (${found}) ORDER BY ${order} LIMIT ${limit} OFFSET ${offset}`),
    total: db.get<{ count: number }>(sql`SELECT count(*) AS count FROM (${found})`)!.count,
  }
}

/** The first and the last second of a time. Without them it is all time. */
export type Span = readonly (DateTime | null | undefined)[]

/** By the first word of what an entry was booked for. */
const bizTypes: Record<string, number> = { order: 1, withdrawal: 3, return: 4 }

/** An order is one row, with what refunds have left of it: 0 once it is cancelled. What they took has no rows of its own. */
export function recordPage(member: Owner, time: Span, asked: Page & { bizType: number; status: number | null }) {
  const { cancelled, waiting, settled } = recordStatus
  // With bizType 0 all three words stay, with 3 just `withdrawal`. The word `refund` isn't in the
  // table, so those entries are left out here; their effect shows in the price of the order's row.
  const words = Object.keys(bizTypes).filter(word => !asked.bizType || bizTypes[word] === asked.bizType)
  // For an order, the join finds its earning: the word and its space take six characters, so the
  // number starts at the seventh. Other entries get NULL from the join, fall back to their own
  // amount and can't turn out cancelled. Full refunds are tested first, so such an order is
  // cancelled even while its commission is still frozen.
  const found = sql`SELECT entry.id, title, ifnull(earning.price, amount) AS price, event, entry.createTime, CASE
      WHEN earning.paid = 0 THEN ${cancelled} WHEN countsFrom > ${member.at} THEN ${waiting} ELSE ${settled} END AS status
    FROM commission AS entry
    LEFT JOIN earning ON event LIKE 'order %' AND earning.owner = entry.owner AND earning.no = substr(event, 7)
    WHERE entry.owner = ${member.id} AND substr(event, 1, instr(event, ' ') - 1) IN ${words}
      AND ${createdBetween(member, time[0], time[1], sql`entry.createTime`)}`
  // The status is worked out within `found`, so the filter goes around it, and the total then
  // counts the filtered rows.
  const wanted = asked.status === null ? found : sql`SELECT * FROM (${found}) WHERE status = ${asked.status}`
  const { list, total } = pageOf<BrokerageRecord & { event: string }>(member, wanted, sql`id DESC`, asked)
  return {
    total,
    list: list.map(({ event, ...record }) => {
      const [word, bizId] = event.split(' ')
      return { ...record, bizType: lookUp(bizTypes, word), bizId, statusName: recordStatusNames[record.status] }
    }),
  }
}

export const withdrawalPage = (member: Owner, time: Span, asked: Page) =>
  pageOf<Pick<BrokerageWithdraw, 'id' | 'type' | 'price' | 'status' | 'createTime' | 'whyRefused'>>(
    member,
    sql`SELECT id, type, price, status, createTime, ifnull(whyRefused, '') AS whyRefused FROM withdrawal
      WHERE owner = ${member.id} AND ${createdBetween(member, time[0], time[1], sql`createTime`)}`,
    sql`id DESC`,
    asked,
  )

/** Whom a member brought, and on the second level whom these brought. */
const teamOf = (member: Owner, level: number) => {
  // The fragment starts behind FROM and ends within WHERE, so callers can go on with AND. On level
  // 2 the referrer must be one of those whom the member brought; any other number means the first
  // level.
  const first = sql`SELECT memberId FROM promoter WHERE owner = ${houseId} AND referrerId = ${member.id}`
  return sql`promoter JOIN user ON user.id = memberId WHERE promoter.owner = ${houseId}
    AND referrerId IN (${level === 2 ? first : sql`${member.id}`})`
}
/**
 * Each pair is ascending, then descending. What the client sends just picks from these and never
 * gets into the SQL as text.
 */
const teamOrders = {
  userCount: [sql`brokerageUserCount, id`, sql`brokerageUserCount DESC, id`],
  price: [sql`brokeragePrice, id`, sql`brokeragePrice DESC, id`],
  orderCount: [sql`orderCount, id`, sql`orderCount DESC, id`],
} as const
export const askedTeam = {
  ...paging,
  level: whole,
  nickname: text(30),
  'sortingField.field': text(20),
  'sortingField.order': text(4),
}
export function teamPage(
  member: Owner,
  asked: Page & Record<'nickname' | 'sortingField.field' | 'sortingField.order', string> & { level: number },
) {
  // Shared by the count and the sum. `memberId` comes from the team row outside, so each person
  // gets the orders by which this member earned from him; fully refunded ones, with paid at 0,
  // don't count.
  const earned = sql`FROM earning WHERE owner = ${member.id} AND buyerId = memberId AND paid > 0`
  const found = sql`SELECT user.id, avatar, nickname, bindTime AS brokerageTime,
      (SELECT count(*) FROM promoter AS below WHERE owner = ${houseId} AND below.referrerId = promoter.memberId)
        AS brokerageUserCount,
      (SELECT count(*) ${earned}) AS orderCount,
      (SELECT coalesce(sum(price), 0) ${earned}) AS brokeragePrice
    FROM ${teamOf(member, asked.level)} AND instr(lower(nickname), ${asked.nickname.trim().toLowerCase()})`
  // An unknown field finds no pair, and then the newest come first; any direction but `asc` sorts
  // downwards.
  const order = lookUp(teamOrders, asked['sortingField.field'])?.[asked['sortingField.order'] === 'asc' ? 0 : 1]
  return pageOf<BrokerageUserChildSummary>(member, found, order ?? sql`brokerageTime DESC, id`, asked)
}

/** People outside one's own team needn't be known by their names. */
function shortened(member: Owner, { id, nickname, ...rank }: BrokerageUserRank): BrokerageUserRank {
  const house = houseOf(member)
  const above = whoBrought(house, id)
  // Near are the member himself, those whom he brought, and those whom these brought. Others keep
  // one character: 'Anna' becomes 'A**'. Spreading goes by code points, so a surrogate pair isn't
  // cut in half.
  const isNear = [id, above, whoBrought(house, above)].includes(member.id)
  return { ...rank, id, nickname: isNear ? nickname : `${[...nickname].slice(0, 1).join('')}**` }
}
function rankPage(member: Owner, ranked: Sql, order: Sql, asked: Page) {
  const { list, total } = pageOf<BrokerageUserRank>(member, ranked, order, asked)
  return { list: list.map(rank => shortened(member, rank)), total }
}

export const rankByPeople = (member: Owner, time: Span, asked: Page) =>
  rankPage(
    member,
    sql`SELECT user.id, avatar, nickname, count(*) AS brokerageUserCount
      FROM promoter JOIN user ON user.id = referrerId
      WHERE promoter.owner = ${houseId} AND ${createdBetween(member, time[0], time[1], sql`bindTime`)} GROUP BY user.id`,
    sql`brokerageUserCount DESC, id`,
    asked,
  )

/**
 * Shared by the list and by `ownRank`, so that a member's place agrees with where the list shows
 * him; id settles ties.
 */
const byPrice = sql`brokeragePrice DESC, id`
/**
 * Sums what refunds have left, by the time the earning was made: a later refund lowers the span of
 * the order, not its own.
 */
const earners = (member: Owner, time: Span) =>
  sql`SELECT user.id, avatar, nickname, sum(price) AS brokeragePrice
    FROM earning JOIN user ON user.id = earning.owner
    WHERE price > 0 AND ${createdBetween(member, time[0], time[1], sql`earning.createTime`)} GROUP BY user.id`
export const rankByPrice = (member: Owner, time: Span, asked: Page) =>
  rankPage(member, earners(member, time), byPrice, asked)
/** 0 for whoever earned nothing. */
export const ownRank = (member: Owner, time: Span) =>
  member.db.get<{ place: number }>(
    sql`SELECT place FROM (SELECT id, row_number() OVER (ORDER BY ${byPrice}) AS place FROM (${earners(member, time)}))
      WHERE id = ${member.id}`,
  )?.place ?? 0

export function summaryOf(member: Owner): BrokerageUserSummary {
  // As a subquery in a SELECT without FROM, the query yields one row even if it finds nothing, so
  // the `!` holds.
  const number = (query: Sql) => member.db.get<{ number: number }>(sql`SELECT (${query}) AS number`)!.number
  const yesterday = addDays(member.today, -1)
  const time = createdBetween(member, `${yesterday}T00:00:00`, `${yesterday}T23:59:59`)
  return {
    brokeragePrice: commission.of(member),
    frozenPrice: commission.frozen(member),
    yesterdayPrice: number(sql`SELECT coalesce(sum(price), 0) FROM earning WHERE owner = ${member.id} AND ${time}`),
    withdrawPrice: number(
      sql`SELECT coalesce(sum(price), 0) FROM withdrawal WHERE owner = ${member.id} AND status = ${withdrawStatus.paid}`,
    ),
    firstBrokerageUserCount: number(sql`SELECT count(*) FROM ${teamOf(member, 1)}`),
    secondBrokerageUserCount: number(sql`SELECT count(*) FROM ${teamOf(member, 2)}`),
  }
}
