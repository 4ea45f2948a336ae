import { payChannelNames, rechargePackages, type WalletRecharge } from '#core/payOrder'
import { sql } from '../database'
import { id, whole } from '../fields'
import { routes } from '../routes'
import { balance } from '../shop/ledgers'
import { payOrders } from '../shop/paying'
import { recharge, recharges } from '../shop/recharges'
import { memberOf } from '../valued'

export default routes('/pay', {
  'GET /wallet/get': { run: ({ user, house }) => ({ balance: balance.of(memberOf(house, user.id)) }) },
  'GET /wallet-recharge-package/list': { run: () => rechargePackages },
  'POST /wallet-recharge/create': {
    valued: true,
    body: { packageId: id, payPrice: whole.named('充值金额') },
    run: ({ user, body }) => recharge(user, body.packageId, body.payPrice),
  },
  'GET /wallet-recharge/page': {
    query: recharges.asked,
    run({ user, query }) {
      const { list, total } = recharges.page(user, query, sql`payTime > 0`)
      return {
        list: list.map(({ id, payPrice, bonusPrice, payOrderId, payTime }): WalletRecharge => {
          const { no: payOrderChannelOrderNo, channelCode } = payOrders.get(user, payOrderId)
          const payChannelName = payChannelNames[channelCode as 'mock']
          return { id, payPrice, bonusPrice, refundStatus: 0, payChannelName, payOrderChannelOrderNo, payTime }
        }),
        total,
      }
    },
  },
})
