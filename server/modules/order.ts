/*
 * Serves a member's orders. Lists and details are put together here, while making, cancelling,
 * receiving, hiding and commenting are handed on to the shop's functions. Orders and their lines
 * are stored apart, so both readers fetch the lines first and then pass the whole to `shown`,
 * which needs them to count pieces. Hidden orders are left out of the list and refused as a
 * detail.
 */
import { type MembersOrder, orderStatus, type TradeOrder } from '#core/order'
import { payChannelNames } from '#core/payOrder'
import { groupBy, lookUp } from '#core/value'
import { sql } from '../database'
import { id, text, whole } from '../fields'
import type { Owner } from '../owner'
import { missing, refuse } from '../refusal'
import { routes } from '../routes'
import { commentOn, said } from '../shop/comments'
import { whyHeld } from '../shop/events'
import { cancelOrder, expressTracks, hideOrder, makeOrder, orderItems, orders, receiveOrder } from '../shop/orders'
import { asked } from '../shop/prices'

/** A group that isn't complete yet may fetch nothing: its members have no code. */
const codeOf = (member: Owner, order: TradeOrder) =>
  order.status === orderStatus.paid && whyHeld(member, order, 'handOut') ? '' : order.pickUpVerifyCode

/**
 * Adds what follows from the stored order: it is paid once `payTime` is above 0, and counts of 2
 * and 3 make a `productCount` of 5. An empty pick-up code stays empty without asking whether
 * anything holds the order. The derived fields must come after the spread, or the stored code
 * would win.
 */
const shown = (member: Owner, order: TradeOrder): MembersOrder => ({
  ...order,
  pickUpVerifyCode: order.pickUpVerifyCode && codeOf(member, order),
  payStatus: order.payTime > 0,
  payChannelName: lookUp(payChannelNames, order.payChannelCode) ?? '',
  productCount: order.items.reduce((sum, { count }) => sum + count, 0),
})

/** With what keeps its lines from being refunded by themselves. */
function detail(member: Owner, id: number) {
  // A hidden order gets the same answer as one that isn't there.
  const order = orders.first(member, { id, isHidden: false }) ?? refuse(missing)
  const items = orderItems.find(member, { orderId: id }, { order: sql`id` })
  // Unpaid and closed orders have nothing to refund, so nobody is asked what holds them.
  const isOpen = order.status !== orderStatus.unpaid && order.status !== orderStatus.closed
  const why = isOpen && whyHeld(member, { ...order, items }, 'refundItem')
  // Where `why` is false or undefined the spread adds nothing, so the line has no `status_text` at
  // all rather than an empty one.
  return shown(member, { ...order, items: items.map(item => ({ ...item, ...(why && { status_text: why }) })) })
}

export default routes('/trade/order', {
  'GET /page': {
    query: orders.asked,
    run({ user, query }) {
      const { list, total } = orders.page(user, query, sql`NOT isHidden`)
      // The lines of the whole page are fetched at once and then dealt out by order, instead of
      // one query for each order.
      const all = orderItems.find(user, { orderId: list.map(({ id }) => id) }, { order: sql`id` })
      const items = new Map(groupBy(all, ({ orderId }) => orderId))
      return { list: list.map(order => shown(user, { ...order, items: items.get(order.id) ?? [] })), total }
    },
  },
  'GET /get-detail': { query: { id }, run: ({ user, query }) => detail(user, query.id) },
  'GET /get-express-track-list': {
    query: { id },
    // Whether the order exists isn't checked: an unknown id, or somebody else's, gives an empty
    // list.
    run: ({ user, query }) =>
      expressTracks.find(user, { orderId: query.id }).map(({ content, createTime: time }) => ({ content, time })),
  },
  'POST /create': {
    valued: true,
    body: {
      ...asked,
      remark: text(100).named('订单备注'),
      /** What its buyer has seen that it costs, in money and in points. */
      payPrice: whole.or(Infinity),
      pointPrice: whole.or(Infinity),
    },
    // `asked` is what remains of the body here and hides the imported fields of that name. The
    // remark and the prices seen travel beside it.
    run: ({ user, body: { remark, payPrice, pointPrice, ...asked } }) =>
      makeOrder(user, asked, remark, { payPrice, pointPrice }),
  },
  'DELETE /cancel': { valued: true, query: { id }, run: ({ user, query }) => cancelOrder(user, query.id) },
  'PUT /receive': { valued: true, query: { id }, run: ({ user, query }) => receiveOrder(user, query.id) },
  'DELETE /delete': { query: { id }, run: ({ user, query }) => hideOrder(user, query.id) },
  'POST /create-item-comment': { body: said, run: ({ user, body }) => commentOn(user, body) },
})
