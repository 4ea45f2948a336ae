/*
 * Answers the calls about a member's wallet: the balance, its entries by page or summed over a
 * time, and recharges. Entries carry one signed amount, and the split into income and expense is
 * made here by conditions in SQL. A recharge is started by the shop's own code; the list of
 * recharges joins each with its pay order.
 */
import { payChannelNames, rechargePackages, type WalletRecharge } from '#core/payOrder'
import { lookUp } from '#core/value'
import type { WalletSummary, WalletTransaction } from '#core/wallet'
import { sql } from '../database'
import { dateTime, id, list, oneOf, whole } from '../fields'
import { routes } from '../routes'
import { balance } from '../shop/ledgers'
import { payOrders } from '../shop/paying'
import { createdBetween, range } from '../shop/range'
import { recharge, recharges } from '../shop/recharges'
import { memberOf } from '../valued'

export default routes('/pay', {
  'GET /wallet/get': { run: ({ user, house }) => ({ balance: balance.of(memberOf(house, user.id)) }) },
  'GET /wallet-transaction/page': {
    query: { ...balance.rows.asked, ...range, type: oneOf(0, 1, 2) },
    run({ user, query: { 'createTime[0]': from, 'createTime[1]': to, type, ...asked } }) {
      // The type is a place in this array: 0 takes all entries, 1 those not below zero, 2 the
      // negative ones. A new type needs a condition at its place.
      const kind = [sql`TRUE`, sql`amount >= 0`, sql`amount < 0`][type]!
      const { list, total } = balance.rows.page(user, asked, sql`${createdBetween(user, from, to)} AND ${kind}`)
      return {
        list: list.map(
          ({ id, title, amount: price, createTime }): WalletTransaction => ({ id, title, price, createTime }),
        ),
        total,
      }
    },
  },
  'GET /wallet-transaction/get-summary': {
    query: { createTime: list(dateTime, 2) },
    // Expenses are stored as negative amounts and told as a positive total: entries of 500, -200
    // and -100 give an income of 500 and an expense of 300.
    run({ user, query: { createTime } }): WalletSummary {
      const when = createdBetween(user, ...(createTime as [string?, string?]))
      return {
        totalIncome: balance.sum(user, sql`${when} AND amount > 0`),
        totalExpense: -balance.sum(user, sql`${when} AND amount < 0`),
      }
    },
  },
  'GET /wallet-recharge-package/list': { run: () => rechargePackages },
  'POST /wallet-recharge/create': {
    valued: true,
    body: { packageId: id, payPrice: whole.named('充值金额') },
    run: ({ user, body }) => recharge(user, body.packageId, body.payPrice),
  },
  'GET /wallet-recharge/page': {
    query: recharges.asked,
    run({ user, query }) {
      // Recharges without a payment time are left out here in the query, so that the total and the
      // pages agree.
      const { list, total } = recharges.page(user, query, sql`payTime > 0`)
      return {
        list: list.map(({ id, payPrice, bonusPrice, payOrderId, payTime }): WalletRecharge => {
          const { no: payOrderChannelOrderNo, channelCode } = payOrders.get(user, payOrderId)
          // A channel without a known name is shown as an empty text.
          const payChannelName = lookUp(payChannelNames, channelCode) ?? ''
          return { id, payPrice, bonusPrice, refundStatus: 0, payChannelName, payOrderChannelOrderNo, payTime }
        }),
        total,
      }
    },
  },
})
