// The way of an order: made, paid, handed out, completed or closed, and refunded line by line.
import { randomInt } from 'node:crypto'
import { deliveryTypes } from '#core/goods'
import {
  isLastOf,
  isReceiverName,
  itemAfterSale,
  mostHeld,
  mostLapsed,
  mostUnpaid,
  orderStatus,
  refundOf,
  type TradeOrder,
  type TradeOrderItem,
} from '#core/order'
import { payApps, payMinutes } from '#core/payOrder'
import { isMobile } from '#core/session'
import { sql } from '../database'
import { due } from '../due'
import { flag, id, oneOf, text, whole } from '../fields'
import { leaves } from '../leaves'
import { addresses } from '../modules/address'
import { pickUpStores } from '../modules/pickUpStore'
import { properties, skus } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'
import { memberOf, valued } from '../valued'
import { emit, whyHeld } from './events'
import { ownOf } from './lots'
import { askForPayment, closePayment, payee, refund } from './paying'
import { type Asked, settle } from './prices'
import { putBack, takeFromStock } from './stock'

/**
 * Carries an order from unpaid to paid, shipped, completed or closed, and keeps stock and money in
 * step with it. A change of status goes through `orders.move`, which names the status it starts
 * from, so two callers can't both take the same step. A new order takes only some of its pieces
 * from the stock at once; `notHeld` on its lines keeps the rest, which is taken just before the
 * payment. Payments come back in through the payee at `payApps.order`, and other features follow
 * along by the events, which carry a freshly read order.
 */
const { unpaid, paid, shipped, completed, closed } = orderStatus
const day = 86_400_000

/**
 * `payTime` and `closeReason` outlive the closing: `mayHold` reads them to tell an order that
 * lapsed unpaid from one that was paid or closed for a reason. `payOrderId` stays without a
 * payment when there was nothing to pay.
 */
export const orders = valued(
  'order',
  {
    no: text(20),
    type: whole,
    activityId: id,
    usePoint: whole,
    combinationRecordId: id,
    status: whole,
    payOrderId: id,
    payTime: whole,
    payChannelCode: text(20),
    totalPrice: whole,
    deliveryPrice: whole,
    discountPrice: whole,
    couponPrice: whole,
    pointPrice: whole,
    payPrice: whole,
    refundPrice: whole,
    remark: text(100),
    deliveryType: oneOf(deliveryTypes.express, deliveryTypes.pickUp),
    receiverName: text(20),
    receiverMobile: text(20),
    receiverAreaId: id,
    receiverAreaName: text(100),
    receiverDetailAddress: text(200),
    pickUpStoreId: id,
    pickUpVerifyCode: text(20),
    logisticsName: text(50),
    logisticsNo: text(50),
    commentStatus: flag,
    closeReason: text(50),
    /** Its member has put it away; the shop keeps it. */
    isHidden: flag,
  },
  { letter: 'D', index: ['status', 'activityId'], filters: ['status', 'commentStatus'] },
)
/**
 * `notHeld` is the part of `count` that hasn't been taken from the stock yet. With a count of 5
 * and 2 not held, 3 pieces are out of the stock, and only those 3 may go back.
 */
export const orderItems = valued('orderItem', {
  orderId: id.partOf('order'),
  spuId: id,
  skuId: id,
  categoryId: id,
  cartId: id,
  spuName: text(100),
  picUrl: text(500),
  properties,
  price: whole,
  count: whole,
  notHeld: whole,
  payPrice: whole,
  pointPrice: whole,
  isRefunded: flag,
  afterSaleStatus: whole,
  afterSaleId: id,
  commentStatus: flag,
})
/** Where a parcel is, as the shop wrote it. */
export const expressTracks = valued('expressTrack', { orderId: id.partOf('order'), content: text(200) })

/**
 * A snapshot: later moves don't show in it, so it is read again before an event that has to tell
 * the new state.
 */
export const orderOf = (member: Owner, id: number): TradeOrder => ({
  ...orders.get(member, id),
  items: orderItems.find(member, { orderId: id }, { order: sql`id` }),
})

const changed = () => refuse('订单状态已变，请刷新后再试')

/** What belongs to the other way of delivery is passed over. Orders keep the address that they were made with. */
function receiverOf(member: Owner, { deliveryType, addressId, pickUpStoreId, receiverName, receiverMobile }: Asked) {
  if (deliveryType === deliveryTypes.express) {
    // Looked up among the member's own addresses, so the id of somebody else's address is refused
    // like an unknown one.
    const address = addresses.first(member, sql`id = ${addressId}`) ?? refuse('请选择收货地址')
    const { name, mobile, areaId, areaName, detailAddress } = address
    const where = { receiverAreaId: areaId, receiverAreaName: areaName, receiverDetailAddress: detailAddress }
    return { deliveryType, receiverName: name, receiverMobile: mobile, ...where }
  }
  if (deliveryType !== deliveryTypes.pickUp) refuse('请选择配送方式')
  if (!pickUpStores.first(houseOf(member), sql`id = ${pickUpStoreId}`)) refuse('请选择自提门店地址')
  if (!isReceiverName(receiverName)) refuse('请填写您的真实姓名')
  if (!isMobile(receiverMobile)) refuse('请填写正确的手机号')
  return { deliveryType, pickUpStoreId, receiverName, receiverMobile }
}

/**
 * The exact counterpart of `late` in the job below: an unpaid order is either still in time or due
 * to be closed, also at the very millisecond of the limit.
 */
const unpaidSince = (at: number) => sql`status = ${unpaid} AND createTime > ${at - payMinutes * 60_000}`

interface Held {
  skuId: number
  pieces: number
  buyer: number
  type: number
  activityId: number
  madeAt: number
}
/** What everybody's unpaid orders hold of some variants. */
const heldOf = ({ db }: Owner, skuIds: number[]) =>
  db.all<Held>(
    sql`SELECT skuId, count - notHeld AS pieces, "order".owner AS buyer, type, activityId, "order".createTime AS madeAt
      FROM "order" JOIN orderItem ON orderId = "order".id
      WHERE status = ${unpaid} AND skuId IN ${skuIds} AND notHeld < count`,
  )
/**
 * The pieces held have left the stock already, so they are added back before halving. With 10 left
 * and none held, 5 are free; once 4 of them are held, 6 are left and floor(10 / 2) - 4 = 1 is
 * free. A single last piece is never held, as half of 1 rounds down to 0.
 */
const sum = (held: Held[]) => held.reduce((sum, { pieces }) => sum + pieces, 0)
/** Half of all pieces may be held, whoever does: this much more of them, when so many are left. */
const restOfHalf = (left: number, held: Held[]) => Math.floor((left + sum(held)) / 2) - sum(held)

/** How many pieces of each variant a new order may hold. */
function freeFor(member: Owner, order: TradeOrder, skuIds: number[]) {
  const house = houseOf(member)
  const most = mayHold(member)
  const all = heldOf(house, skuIds)
  return new Map(
    skuIds.map(skuId => {
      const held = all.filter(each => each.skuId === skuId)
      const own = ownOf(house, order, skuId)
      // Only orders of the same activity, made since its present run began, draw on its own stock.
      // Older ones belong to an earlier run.
      const isSame = ({ type, activityId, madeAt }: Held) =>
        type === order.type && activityId === order.activityId && madeAt >= own!.since
      const free = [
        most - sum(held.filter(({ buyer }) => buyer === member.id)),
        restOfHalf(skus.get(house, skuId).stock, held),
        ...(own ? [restOfHalf(own.stock, held.filter(isSame))] : []),
      ]
      // The tightest limit counts. It can fall below zero, since sales shrink the half while
      // others go on holding: with none left and 5 held it is 2 - 5 = -3, which means nothing is
      // free.
      return [skuId, Math.max(0, Math.min(...free))]
    }),
  )
}

/** How many pieces of each variant somebody may hold before he pays. Cancelling frees them, too, to hold them anew. */
function mayHold(member: Owner) {
  // Cancelling and running out of time both leave the reason empty, so both count against the
  // member; an order that a feature closed with a reason doesn't. The day runs from when the order
  // was made, not from when it closed. Who reaches `mostLapsed` can still order, but holds nothing
  // until he pays.
  const isOwnDoing = sql`payTime = 0 AND ifnull(closeReason, '') = ''`
  const isLapsed = sql`status = ${closed} AND ${isOwnDoing} AND createTime > ${member.at - day}`
  return orders.count(member, isLapsed) < mostLapsed ? mostHeld : 0
}

/** Takes from the stock what the order needs and doesn't hold yet. */
function takeRest(member: Owner, id: number) {
  // Lines that are held in full are skipped, and each line taken is set to 0, so a further call
  // doesn't take the same pieces twice.
  const order = orderOf(member, id)
  for (const { id, skuId, notHeld } of order.items) {
    if (!notHeld) continue
    takeGoods(member, order, { skuId, count: notHeld })
    orderItems.move(member, id, {}, { notHeld: 0 })
  }
}
function takeGoods(member: Owner, order: TradeOrder, goods: { skuId: number; count: number }) {
  emit('goodsTaken', member, order, goods)
  takeFromStock(houseOf(member), goods)
}
const putItemBack = (member: Owner, { skuId, count, notHeld }: TradeOrderItem) =>
  putBack(houseOf(member), { skuId, count: count - notHeld })

export function makeOrder(
  member: Owner,
  asked: Asked,
  remark: string,
  seen: Pick<TradeOrder, 'payPrice' | 'pointPrice'>,
) {
  const receiver = receiverOf(member, asked)
  // Orders past their time no longer count here, even if the job hasn't closed them yet.
  if (orders.count(member, unpaidSince(member.at)) >= mostUnpaid)
    refuse(`你有 ${mostUnpaid} 个订单还没有付款，请先付款或取消`)
  const { lines, taken: _, ...price } = settle(member, asked)
  // Only a rise is refused. Who saw 1000 gets the order at 900 without being asked again, but not
  // at 1100.
  if (price.payPrice > seen.payPrice || price.pointPrice > seen.pointPrice) refuse('价格有变化，请确认后再提交')
  const { id } = orders.add(member, { ...price, ...receiver, remark })
  // The order has to exist first, as `ownOf` is asked about it. It has no lines yet, so `heldOf`
  // doesn't count it against itself.
  const free = freeFor(member, orderOf(member, id), [...new Set(lines.map(({ skuId }) => skuId))])
  const held = new Map<number, number>()
  for (const { skuId, count, ...line } of lines) {
    // Several lines may have the same variant and share what is free. With 3 free and two lines of
    // 2, the first holds 2 and the second min(2, 3 - 2) = 1, which leaves it a `notHeld` of 1.
    const before = held.get(skuId) ?? 0
    const now = Math.min(count, free.get(skuId)! - before)
    held.set(skuId, before + now)
    orderItems.add(member, { ...line, skuId, count, notHeld: count - now, orderId: id })
  }
  const order = orderOf(member, id)
  // Taken once for each variant with the sum of its lines, after the lines are written, so that
  // listeners get the order complete.
  for (const [skuId, count] of held) if (count) takeGoods(member, order, { skuId, count })
  emit('orderMade', member, order, asked)
  // Without a price no payment will come to call `prepare` and `markPaid`, so both steps are done
  // here, in the same order.
  if (!price.payPrice) {
    takeRest(member, id)
    markPaid(member, id)
    return { id, payOrderId: 0 }
  }
  // The payment needs the order's id and the order the payment's, so the order is made first and
  // gets the other id afterwards.
  const payOrderId = askForPayment(member, { appId: payApps.order, merchantOrderId: id, price: price.payPrice })
  orders.move(member, id, { status: unpaid }, { payOrderId })
  return { id, payOrderId }
}

/** Nobody guesses it, and no two orders wait for the same. */
function newCode(house: Owner): string {
  // The zeros in front keep the code at ten digits: 42 becomes 0000000042. If an order of any
  // member in the house has it already, another is drawn.
  const code = String(randomInt(10 ** 10)).padStart(10, '0')
  return orders.ofAll(house, sql`pickUpVerifyCode = ${code}`).length ? newCode(house) : code
}

function markPaid(member: Owner, id: number, payChannelCode = '') {
  const { deliveryType } = orders.get(member, id)
  const pickUpVerifyCode = deliveryType === deliveryTypes.pickUp ? newCode(houseOf(member)) : ''
  // The code is written together with the status, so a pick-up order is never paid without one.
  orders.move(member, id, { status: unpaid }, { status: paid, payTime: member.at, payChannelCode, pickUpVerifyCode }) ??
    changed()
  emit('orderPaid', member, orderOf(member, id))
}
// `pay` calls `prepare` before it books money and `markPaid` after it. A refusal while the rest is
// taken from the stock therefore comes before anything is charged.
payee(payApps.order, {
  markPaid: (member, { merchantOrderId, channelCode }) => markPaid(member, merchantOrderId, channelCode),
  prepare: (member, { merchantOrderId }) => takeRest(member, merchantOrderId),
  whyClosed: (member, { merchantOrderId }) => orders.get(member, merchantOrderId).closeReason,
})

/** A feature that closes it says why, to whoever wanted to pay. */
export function cancelOrder(member: Owner, id: number, closeReason = '') {
  // The move comes first: if the order was paid or closed meanwhile, this refuses before the
  // payment is closed or any goods go back.
  const { payOrderId } = orders.move(member, id, { status: unpaid }, { status: closed, closeReason }) ?? changed()
  closePayment(member, payOrderId)
  const order = orderOf(member, id)
  for (const item of order.items) putItemBack(member, item)
  emit('orderClosed', member, order)
}
due('unpaid orders', function* (house) {
  const late = sql`status = ${unpaid} AND createTime <= ${house.at - payMinutes * 60_000}`
  // Each order is looked up again when its turn comes, so one that was paid or cancelled since the
  // search is passed over instead of refused.
  for (const [member, { id }] of orders.ofAll(house, late))
    yield () => void (orders.first(member, { id, status: unpaid }) && cancelOrder(member, id))
})

/**
 * Gives back what was paid for one line. What never left the shop goes back into stock, what was sent does so when
 * `areGoodsBack`. With the last line the order is closed.
 */
export function refundItem(member: Owner, itemId: number, areGoodsBack = false) {
  const before = orderItems.get(member, itemId)
  const order = orderOf(member, before.orderId)
  const { status, payOrderId, refundPrice } = order
  if (status === unpaid || status === closed) changed()
  const afterSaleStatus = before.afterSaleId ? itemAfterSale.refunded : itemAfterSale.none
  // The flag lets a line be refunded only once; a second call ends here, before any money moves.
  const item =
    orderItems.move(member, itemId, { isRefunded: false }, { isRefunded: true, afterSaleStatus }) ?? changed()
  // `order` and `before` were read before the line was marked, so the amount and the question of
  // the last line are worked out from the state before this refund.
  const amount = refundOf(order, before)
  if (payOrderId) refund(member, payOrderId, amount, { title: `退款：${item.spuName}`, event: `refund ${itemId}` })
  const isOver = isLastOf(order, itemId)
  orders.move(member, order.id, { status }, { refundPrice: refundPrice + amount, ...(isOver && { status: closed }) })
  // A paid order that wasn't sent still has its goods in the shop. `status` is the old one, so
  // this holds even when the order was just closed.
  if (status === paid || areGoodsBack) putItemBack(member, item)
  emit('itemRefunded', member, orderOf(member, order.id), item, amount)
  if (isOver) emit('orderClosed', member, orderOf(member, order.id))
}

/** For the shop and for features: all that wasn't refunded yet goes back. */
export function closeOrder(member: Owner, id: number, closeReason = '') {
  const { status, items } = orderOf(member, id)
  if (status === unpaid) return cancelOrder(member, id, closeReason)
  if (status !== paid) refuse('订单已发货或已关闭，不能再关闭')
  // The reason is written while the order is still paid, because `refundItem` sets only the sum
  // and the status. The refund of its last line then closes the order.
  orders.move(member, id, { status }, { closeReason })
  for (const item of items) if (!item.isRefunded) refundItem(member, item.id)
}
leaves('orders', function* (user) {
  const member = memberOf(user, user.id)
  // Orders that were sent or completed are left as they are.
  for (const { id } of orders.find(member, { status: [unpaid, paid] })) yield () => closeOrder(member, id)
})

/** Why a paid order can't be sent or handed over yet. */
export const whyKept = (member: Owner, order: TradeOrder) =>
  order.items.some(item => item.afterSaleStatus === itemAfterSale.open)
    ? '买家正在申请退款，请先处理'
    : whyHeld(member, order, 'handOut')

function handOut(member: Owner, id: number, how: { status: number; logisticsName?: string; logisticsNo?: string }) {
  const why = whyKept(member, orderOf(member, id))
  if (why) refuse(why)
  // `whyKept` doesn't look at the status; this move does, and so refuses an order that is unpaid,
  // closed or handed out already.
  orders.move(member, id, { status: paid }, how) ?? changed()
}

export function shipOrder(member: Owner, id: number, logisticsName: string, logisticsNo: string) {
  if (orders.get(member, id).deliveryType !== deliveryTypes.express) refuse('这是自提订单，请凭提货码交付')
  handOut(member, id, { status: shipped, logisticsName, logisticsNo })
}

/** Of a parcel that is on its way, or was taken in: its buyer looks for it by this number. */
export function correctParcel(member: Owner, id: number, logisticsName: string, logisticsNo: string) {
  const isSent = { status: [shipped, completed], deliveryType: deliveryTypes.express }
  orders.move(member, id, isSent, { logisticsName, logisticsNo }) ?? refuse('这个订单还没有发货，或已关闭')
}

export function handOver(member: Owner, id: number) {
  // Skips the shipped status: the goods are in the buyer's hands at once, so nothing is left to
  // confirm with `receiveOrder`.
  handOut(member, id, { status: completed })
  emit('orderCompleted', member, orderOf(member, id))
}

export function receiveOrder(member: Owner, id: number) {
  orders.move(member, id, { status: shipped }, { status: completed }) ?? changed()
  emit('orderCompleted', member, orderOf(member, id))
}

/**
 * Only finished orders can be put away; one that still waits for payment, goods or receipt stays
 * in sight.
 */
export const hideOrder = (member: Owner, id: number) =>
  void (orders.move(member, id, { status: [completed, closed] }, { isHidden: true }) ?? changed())
