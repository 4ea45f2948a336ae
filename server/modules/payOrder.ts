/*
 * Shows a payment order to its owner and takes the payment for it. Status and closing reason are
 * worked out when somebody asks, and the same `isSimulated` check goes into both the list of
 * channels and the payment itself.
 */
import { type PayApp, type PayOrder, payApps, payChannelsOf, payStatusAt } from '#core/payOrder'
import { id, oneOf, text } from '../fields'
import { routes } from '../routes'
import { pay, payOrders, whyClosed } from '../shop/paying'
import { isSimulated } from '../shop/simulated'
import { memberOf } from '../valued'

export default routes('/pay', {
  /** No data says that there is none. */
  'GET /order/get': {
    query: { id, no: text(50) },
    run({ user, house, query: { id, no } }): PayOrder | undefined {
      // The id wins where both are given; without one, or with 0, the number is used.
      const found = payOrders.first(user, id ? { id } : { no })
      if (!found) return undefined
      const { price, expireTime, appId, merchantOrderId } = found
      // The status depends on the time of the request as well as on the row.
      const status = payStatusAt(found, house.at)
      const closeReason = whyClosed(memberOf(house, user.id), found)
      // The fields are named one by one, so that a column added to the row later doesn't go out by
      // itself.
      return { id: found.id, no: found.no, status, price, expireTime, appId, merchantOrderId, closeReason }
    },
  },
  'POST /order/submit': {
    valued: true,
    body: { id, channelCode: oneOf('wallet', 'mock').named('支付方式').required },
    run({ user, house, body, settings }) {
      pay(user, body.id, body.channelCode, isSimulated(house, settings))
      return { displayContent: '' } // what payment services show
    },
  },
  'GET /channel/get-enable-code-list': {
    query: { appId: oneOf<PayApp>(payApps.order, payApps.recharge) },
    run: ({ house, query, settings }) => payChannelsOf(query.appId, isSimulated(house, settings)),
  },
})
