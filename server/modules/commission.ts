/*
 * Answers the commission routes: binding to a promoter, balances, team and ranking lists,
 * commission records and withdrawals. The shop modules do the work; the code here turns the
 * query's separate time keys into spans and puts withdrawals into words. Lists and balances are
 * asked for in the name of `user`, while the commission on a product is worked out from the prices
 * of the house.
 */
import { commissionOf, withdrawStatusNames, withdrawTypes } from '#core/commission'
import { dateTime, id, list, whole } from '../fields'
import { paging } from '../paging'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { askedToWithdraw, withdraw, withdrawals } from '../shop/commission'
import {
  askedTeam,
  ownRank,
  rankByPeople,
  rankByPrice,
  recordPage,
  type Span,
  summaryOf,
  teamPage,
  withdrawalPage,
} from '../shop/commissionLists'
import { priceNow } from '../shop/discounts'
import { bind, mayEarn } from '../shop/promoters'
import { range } from '../shop/range'
import { memberOf } from '../valued'
import { skus } from './spu'

/**
 * The two ends of the span arrive as separate keys of the query and are paired in their order,
 * `createTime[0]` first. `timesOf` does the same for the rankings, whose keys begin with `times`.
 */
const timeOf = (query: Record<keyof typeof range, Span[number]>): Span => [
  query['createTime[0]'],
  query['createTime[1]'],
]
const askedRanking = { ...paging, 'times[0]': dateTime, 'times[1]': dateTime }
const timesOf = (query: Record<'times[0]' | 'times[1]', Span[number]>): Span => [query['times[0]'], query['times[1]']]

/**
 * The codes stay in the result beside their names. A type must be a key of `withdrawTypes`, or
 * reading its `name` throws; a status without an entry just has no name.
 */
const inWords = <T extends { type: keyof typeof withdrawTypes; status: number }>(withdrawal: T) => ({
  ...withdrawal,
  typeName: withdrawTypes[withdrawal.type].name,
  statusName: withdrawStatusNames[withdrawal.status],
})

export default routes('', {
  'PUT /trade/brokerage-user/bind': {
    body: { bindUserId: id },
    // The one who gets bound is always the asker himself; the body names only the other side.
    run: ({ user, body }) => bind(memberOf(user, user.id), body.bindUserId),
  },
  'GET /trade/brokerage-user/get': {
    run({ user, house }) {
      const { brokeragePrice, frozenPrice } = summaryOf(user)
      return { brokerageEnabled: mayEarn(house, user.id), brokeragePrice, frozenPrice }
    },
  },
  'GET /trade/brokerage-user/get-summary': { run: ({ user }) => summaryOf(user) },
  'GET /trade/brokerage-user/child-summary-page': {
    query: askedTeam,
    run: ({ user, query }) => teamPage(user, query),
  },
  'GET /trade/brokerage-user/rank-page-by-user-count': {
    query: askedRanking,
    run: ({ user, query }) => rankByPeople(user, timesOf(query), query),
  },
  'GET /trade/brokerage-user/rank-page-by-price': {
    query: askedRanking,
    run: ({ user, query }) => rankByPrice(user, timesOf(query), query),
  },
  'GET /trade/brokerage-user/get-rank-by-price': {
    query: { times: list(dateTime, 2) },
    // Both ends come in one list here, so `timesOf` isn't needed.
    run: ({ user, query: { times } }) => ownRank(user, times),
  },

  'GET /trade/brokerage-record/page': {
    query: { ...paging, ...range, bizType: whole, status: whole.or(null) },
    run: ({ user, query }) => recordPage(user, timeOf(query), query),
  },
  'GET /trade/brokerage-record/get-product-brokerage-price': {
    query: { spuId: id },
    run({ house, query: { spuId } }) {
      // Commission is taken on what each SKU costs now: amounts of 120, 300 and 200 give a range
      // from 120 to 300. Without SKUs the answer is null, because `Math.min` of nothing would be
      // Infinity.
      const earned = skus.find(house, { spuId }).map(sku => commissionOf(priceNow(house, sku)))
      return earned.length ? { brokerageMinPrice: Math.min(...earned), brokerageMaxPrice: Math.max(...earned) } : null
    },
  },

  'POST /trade/brokerage-withdraw/create': {
    valued: true,
    body: askedToWithdraw,
    run: ({ user, body, settings }) => withdraw(user, body, settings),
  },
  'GET /trade/brokerage-withdraw/page': {
    query: { ...paging, ...range },
    run({ user, query }) {
      // The total passes through unchanged; only the rows of this page are put into words.
      const { list, total } = withdrawalPage(user, timeOf(query), query)
      return { list: list.map(inWords), total }
    },
  },
  'GET /trade/brokerage-withdraw/get': {
    query: { id },
    run({ user, query }) {
      // The search is among the member's own withdrawals, and an id that isn't found there gives
      // null instead of a refusal.
      const withdrawal = withdrawals.first(user, { id: query.id })
      return withdrawal ? inWords(withdrawal) : null
    },
  },
  'GET /pay/transfer/sync': { run: () => refuse('还没有接入微信转账') },
})
