/*
 * Lets the shop see which paid orders wait for it, and ship, correct, track, hand over or close
 * them. hand-over goes by the pick-up code; the other words find the order by its number through
 * find. Either way the order comes with its member, whom the functions that change it need. The
 * checks here give a clear refusal or fill in the answer, and the changes themselves are made by
 * the orders module.
 */
import { couriers } from '#core/delivery'
import { deliveryTypes, variantText } from '#core/goods'
import { yuanText } from '#core/money'
import { orderStatus, type TradeOrder, worthText } from '#core/order'
import { sql } from '../../database'
import { pickUpStores } from '../../modules/pickUpStore'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { points } from '../ledgers'
import { closeOrder, correctParcel, expressTracks, handOver, orderOf, orders, shipOrder, whyKept } from '../orders'
import type { Words } from '../words'

/** An order and whose it is, by its number. */
function find(house: Owner, no: string) {
  const [found] = orders.ofAll(house, sql`no = ${no.toUpperCase()}`)
  return found ?? refuse(`没有订单 ${no}`)
}

function aboutOrder(house: Owner, order: TradeOrder) {
  // Refunded items are left out, so the line names only what the buyer is still to get or has got.
  const goods = order.items
    .filter(({ isRefunded }) => !isRefunded)
    .map(({ spuName, properties, count }) => `${`${spuName} ${variantText(properties)}`.trim()} ×${count}`)
  const { receiverName, receiverMobile, receiverAreaName, receiverDetailAddress, pickUpStoreId, remark } = order
  // A pick-up store that is found takes the place of the receiver's address.
  const store = pickUpStores.first(house, sql`id = ${pickUpStoreId}`)?.name
  const where = store ?? `${receiverAreaName} ${receiverDetailAddress}`
  const note = remark && `备注：${remark}`
  const parts = [order.no, yuanText(order.payPrice / 100), goods.join('、'), receiverName, receiverMobile, where, note]
  return parts.filter(Boolean).join('  ')
}

/** "顺丰" is enough. */
const courierOf = (said: string) =>
  couriers.find(({ name }) => name.includes(said))?.name ??
  refuse(`快递可以是 ${couriers.map(({ name }) => name).join('、')}`)

/**
 * The rows are chosen by status and delivery, then each is loaded through orderOf for aboutOrder
 * to print. An order that whyKept gives a reason for is left off the list.
 */
const waiting = (house: Owner, deliveryType: number) =>
  orders
    .ofAll(house, sql`status = ${orderStatus.paid} AND deliveryType = ${deliveryType}`)
    .map(([member, { id }]) => ({ member, order: orderOf(member, id) }))
    .filter(({ member, order }) => !whyKept(member, order))
    .map(({ order }) => aboutOrder(house, order))

export default {
  waits: house => ({
    '待发货：ship <订单号> <快递> <单号>': waiting(house, deliveryTypes.express),
    '待提货：hand-over <提货码>': waiting(house, deliveryTypes.pickUp),
  }),
  words: {
    ship: {
      asks: '<订单号> <快递> <单号>',
      does: '发货',
      run(house, no, courier, logisticsNo) {
        const [member, { id, status, ...sent }] = find(house, no)
        if (status === orderStatus.shipped)
          refuse(`${no} 已经发货：${sent.logisticsName} ${sent.logisticsNo}。写错了可以用 reship 改正`)
        // The first courier whose name contains the typed text is taken. If there is none, this
        // refuses before the order is touched.
        const name = courierOf(courier)
        shipOrder(member, id, name, logisticsNo)
        return [`${no} 已发货：${name} ${logisticsNo}`]
      },
    },
    reship: {
      asks: '<订单号> <快递> <单号>',
      does: '改正发货时写错的快递或单号，买家看到新的',
      run(house, no, courier, logisticsNo) {
        // before holds the courier and number as they stood ahead of the correction, so the answer
        // can name both old and new.
        const [member, { id, ...before }] = find(house, no)
        const name = courierOf(courier)
        correctParcel(member, id, name, logisticsNo)
        return [`${no} 已从 ${before.logisticsName} ${before.logisticsNo} 改为 ${name} ${logisticsNo}`]
      },
    },
    track: {
      asks: '<订单号> <内容>',
      does: '记下包裹到了哪里',
      run(house, no, content) {
        const [member, { id, logisticsNo }] = find(house, no)
        // Without a parcel number there is nothing to track, so no entry is made.
        if (!logisticsNo) refuse('这个订单还没有发货')
        expressTracks.add(member, { orderId: id, content })
        return [`${no} ${content}`]
      },
    },
    'hand-over': {
      asks: '<提货码>',
      does: '凭提货码把商品交给买家',
      run(house, code) {
        const [found] = orders.ofAll(house, sql`status = ${orderStatus.paid} AND pickUpVerifyCode = ${code}`)
        // The code must be given as well as found, or a missing one could match an order whose own
        // code is empty. Only paid orders are searched, so a code no longer works once its order
        // has left that status.
        const [member, { id }] = (code && found) || refuse('没有待提货的订单用这个提货码')
        handOver(member, id)
        return [`已交付：${aboutOrder(house, orderOf(member, id))}`]
      },
    },
    close: {
      asks: '<订单号>',
      does: '关闭还没发货的订单，已付的钱全部退回',
      run(house, no) {
        const [member, { id, refundPrice, payTime }] = find(house, no)
        // Must be read before closeOrder, since the points given back are the difference between
        // the two balances.
        const before = points.of(member)
        closeOrder(member, id)
        // Part of the money may have been refunded earlier, so only the growth is reported: a
        // refundPrice that goes from 1000 to 5000 means 4000 fen this time.
        const back = worthText(orders.get(member, id).refundPrice - refundPrice, points.of(member) - before)
        return [`${no} 已关闭，${payTime ? `这次退回 ${back}` : '买家还没有付款'}`]
      },
    },
  },
} satisfies Words
