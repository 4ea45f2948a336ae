// Requests for money back, each for one line of an order. Their log tells what both sides did.
import { afterSaleReasons, afterSaleStatus, afterSaleWays, wayText } from '#core/afterSale'
import { couriers } from '#core/delivery'
import { itemAfterSale, orderStatus, pointsBack, refundOf, worthText } from '#core/order'
import { sql } from '../database'
import { id, list, oneOf, text, type Values, whole } from '../fields'
import { ownUploads } from '../files'
import { notice } from '../modules/notification'
import { properties } from '../modules/spu'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { valued } from '../valued'
import { listen, whyHeld } from './events'
import { orderItems, orderOf, orders, refundItem } from './orders'

const { applied, agreed, sentBack, refunded, cancelled, refused, refusedParcel } = afterSaleStatus

const way = oneOf(afterSaleWays.refund, afterSaleWays.return)

export const afterSales = valued(
  'afterSale',
  {
    no: text(20),
    orderItemId: id.partOf('orderItem'),
    status: whole.or(applied),
    way,
    refundPrice: whole,
    spuName: text(100),
    picUrl: text(500),
    properties,
    count: whole,
    applyReason: text(50),
    applyDescription: text(200),
    applyPicUrls: list(text(200), 9),
    /** Where the shop wants it sent to. */
    returnAddress: text(200),
    logisticsName: text(50),
    logisticsNo: text(50),
    /** Why the shop refused. */
    whyRefused: text(200),
  },
  { letter: 'S' },
)
export const afterSaleLogs = valued('afterSaleLog', { afterSaleId: id.partOf('afterSale'), content: text(300) })

/** What a request is about. */
export function lineOf(member: Owner, { orderItemId }: { orderItemId: number }) {
  const item = orderItems.get(member, orderItemId)
  return { item, order: orderOf(member, item.orderId) }
}

/** What comes back. An open request gets what it would be now: the last line of an order brings the freight, too. */
export function amountOf(member: Owner, { orderItemId, status, refundPrice }: ReturnType<typeof afterSales.get>) {
  const item = orderItems.get(member, orderItemId)
  const order = orders.get(member, item.orderId)
  const refundPoint = pointsBack(order, item)
  if (![applied, agreed, sentBack].some(open => open === status)) return { refundPrice, refundPoint }
  // one other line tells that this isn't the last: there may be hundreds
  const others = orderItems.find(member, sql`orderId = ${order.id} AND NOT isRefunded AND id <> ${item.id}`, {
    limit: 1,
  })
  return { refundPrice: refundOf({ ...order, items: [item, ...others] }, item), refundPoint }
}

/** Where the shop takes parcels back, and by which address people reach it in the web: one record of the house. */
export const returnPlaces = records('returnPlace', { address: text(200), site: text(200) }, { backup: false })
export const takeReturnsAt = (house: Owner, address: string) =>
  void returnPlaces.update(house, returnPlaces.own(house).id, { address })

/** What a shopper sends. How much comes back isn't his to say. */
export const asked = {
  orderItemId: id,
  way: way.named('售后类型').required,
  applyReason: text(50).named('申请原因').required,
  applyDescription: text(200).named('相关描述'),
  applyPicUrls: list(text(200), 9).named('图片'),
}

const note = (member: Owner, afterSaleId: number, content: string) =>
  afterSaleLogs.add(member, { afterSaleId, content })

export function applyForAfterSale(member: Owner, { orderItemId, way, applyReason, ...about }: Values<typeof asked>) {
  const { item, order } = lineOf(member, { orderItemId })
  const { paid, shipped, completed } = orderStatus
  const fitting: number[] = way === afterSaleWays.return ? [shipped, completed] : [paid, shipped, completed]
  if (!fitting.includes(order.status)) refuse(`现在不能申请${wayText(way)}`)
  refuseHeld(member, orderItemId)
  if (!afterSaleReasons[way].includes(applyReason)) refuse('请选择申请原因')

  const { spuName, picUrl, properties, count } = item
  const { id } = afterSales.add(member, {
    ...{ orderItemId, way, applyReason, spuName, picUrl, properties, count },
    refundPrice: refundOf(order, item),
    applyDescription: about.applyDescription,
    applyPicUrls: ownUploads(member, about.applyPicUrls),
  })
  const isFree = { isRefunded: false, afterSaleStatus: itemAfterSale.none }
  orderItems.move(member, orderItemId, isFree, { afterSaleStatus: itemAfterSale.open, afterSaleId: id }) ??
    refuse('这件商品已经申请过售后')
  note(member, id, `买家申请${wayText(way)}：${applyReason}`)
  return id
}

/** A feature may keep a line from being refunded by itself. */
function refuseHeld(member: Owner, orderItemId: number) {
  const why = whyHeld(member, lineOf(member, { orderItemId }).order, 'refundItem')
  if (why) refuse(why)
}

const changed = () => refuse('售后状态已变，请刷新后再试')

interface Step {
  from: number[]
  status: number
  note: string
  returnAddress?: string
  logisticsName?: string
  logisticsNo?: string
  refundPrice?: number
  whyRefused?: string
}
function take(member: Owner, id: number, { from, note: content, ...how }: Step) {
  const request = afterSales.move(member, id, { status: from }, how) ?? changed()
  note(member, id, content)
  return request
}
/** Ends a request without a refund: its line can be asked for again. */
function end(member: Owner, id: number, how: Step) {
  const { orderItemId } = take(member, id, how)
  orderItems.move(member, orderItemId, { afterSaleId: id }, { afterSaleStatus: itemAfterSale.none, afterSaleId: 0 })
}

export const cancelAfterSale = (member: Owner, id: number) =>
  end(member, id, { from: [applied, agreed], status: cancelled, note: '买家撤销了申请' })

export function sendBack(member: Owner, id: number, courier: number, logisticsNo: string) {
  const { name: logisticsName } = couriers.find(({ id }) => id === courier) ?? refuse('请选择物流公司')
  const note = `买家已寄出：${logisticsName} ${logisticsNo}`
  take(member, id, { from: [agreed], status: sentBack, note, logisticsName, logisticsNo })
}

/**
 * The shop gives the money back, or waits for the parcel first. What its buyer keeps is paid back only where the shop `isSure`
 * of that.
 */
export function agree(member: Owner, id: number, isSure: boolean) {
  const { status, way, orderItemId } = afterSales.get(member, id)
  if (status !== applied) changed()
  refuseHeld(member, orderItemId)
  if (way === afterSaleWays.refund) {
    const isKept = lineOf(member, { orderItemId }).order.status !== orderStatus.paid
    if (isKept && !isSure) refuse('商品已经寄出或交付，买家不会退回。仍要退款，请在服务单号后加上 确认')
    return refundItem(member, orderItemId)
  }
  const { address } = returnPlaces.own(houseOf(member))
  if (!address) refuse('请先用 npm run shop returns-to <收件人、电话和地址> 说明退货寄到哪里')
  const note = `商家同意退货，请寄到：${address}`
  take(member, id, { from: [applied], status: agreed, note, returnAddress: address })
}

/** The parcel is there; `isStocked` if what was in it can be sold again. A buyer may have sent it without a word of that. */
export function takeParcelBack(member: Owner, id: number, isStocked: boolean, isSure: boolean) {
  const { status, orderItemId } = afterSales.get(member, id)
  if (status !== agreed && status !== sentBack) changed()
  if (status === agreed && !isSure) refuse('买家还没有寄回商品。确实已经收到，请在服务单号后加上 确认')
  refuseHeld(member, orderItemId)
  refundItem(member, orderItemId, isStocked)
}

export function refuseAfterSale(member: Owner, id: number, reason: string) {
  const isParcelThere = afterSales.get(member, id).status === sentBack
  const [from, status] = isParcelThere ? [[sentBack], refusedParcel] : [[applied, agreed], refused]
  end(member, id, { from, status, note: `商家拒绝了申请：${reason}`, whyRefused: reason })
  const { spuName } = afterSales.get(member, id)
  notice(houseOf(member), member.id, { type: 'SYSTEM', title: '退款申请被拒绝', content: `“${spuName}”：${reason}` })
}

/** However a line came to be refunded: its request is done. */
listen('afterSale', {
  itemRefunded(member, order, item, refundPrice) {
    const { afterSaleId } = item
    if (!afterSaleId) return
    const note = `已退款 ${worthText(refundPrice, pointsBack(order, item))}`
    take(member, afterSaleId, { from: [applied, agreed, sentBack], status: refunded, note, refundPrice })
  },
})
