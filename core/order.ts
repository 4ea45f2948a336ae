// Orders of the shop. Amounts are whole fen, times milliseconds.
import { type DeliveryType, deliveryTypes, type Property } from './goods'
import { fenToYuan } from './money'

/** What an order buys from: the shop, or an activity with a price of its own. */
export const orderTypes = { ordinary: 0, seckill: 1, combination: 3, point: 4 } as const
export type OrderType = (typeof orderTypes)[keyof typeof orderTypes]

export const orderStatus = { unpaid: 0, paid: 10, shipped: 20, completed: 30, closed: 40 } as const

/** What an order's line tells of the after-sale request for it. */
export const itemAfterSale = { none: 0, open: 10, refunded: 20 } as const

/** One variant in an order, as it was when it was ordered. */
export interface TradeOrderItem {
  id: number
  orderId: number
  spuId: number
  skuId: number
  categoryId: number
  /** The line of the cart that it came from; 0 if from none. */
  cartId: number
  spuName: string
  picUrl: string
  properties: Property[]
  /** Of one piece. */
  price: number
  count: number
  /** Pieces among them that leave the stock only when they are paid for. */
  notHeld: number
  /** For all pieces, after everything that was taken off. */
  payPrice: number
  /** What points paid of it: a refund gives them back. */
  pointPrice: number
  /** Also when the whole order was closed, without a request for this line. */
  isRefunded: boolean
  /** One of `itemAfterSale`. */
  afterSaleStatus: number
  afterSaleId: number
  /** Its buyer has said what he thinks of it. */
  commentStatus: boolean
  /** Why it can't be refunded by itself now, if so: "待成团". */
  status_text?: string
}

export interface TradeOrder {
  id: number
  /** The number that people see. */
  no: string
  /** One of `orderTypes`. */
  type: number
  /** The activity that it buys from, if any. */
  activityId: number
  /** What it costs beside the money. */
  usePoint: number
  /** One of `orderStatus`. */
  status: number
  /** 0 when nothing was to be paid. */
  payOrderId: number
  /** 0 while it is unpaid. */
  payTime: number
  payChannelCode: string
  totalPrice: number
  deliveryPrice: number
  discountPrice: number
  couponPrice: number
  pointPrice: number
  payPrice: number
  /** So far. */
  refundPrice: number
  remark: string
  deliveryType: DeliveryType
  receiverName: string
  receiverMobile: string
  receiverAreaId: number
  receiverAreaName: string
  receiverDetailAddress: string
  pickUpStoreId: number
  /** Whoever shows it gets the goods. Empty until they are paid for and, in a group, until that is complete. */
  pickUpVerifyCode: string
  logisticsName: string
  logisticsNo: string
  /** Each line has its comment; one that was refunded needs none. */
  commentStatus: boolean
  createTime: number
  /** The group that it buys with, or wants to join; 0 if none. */
  combinationRecordId: number
  /** Why it was closed before anybody could pay it: "该团已满员". Empty where its member did that, or let it lapse. */
  closeReason: string
  items: TradeOrderItem[]
}

/** An order as its member is shown it. */
export interface MembersOrder extends TradeOrder {
  payStatus: boolean
  payChannelName: string
  /** Pieces. */
  productCount: number
}

/** What its buyer says of a line. */
export interface OrderItemComment {
  anonymous: boolean
  /** 1 to 5 stars, as the next. */
  descriptionScores: number
  benefitScores: number
  content: string
  picUrls: string[]
}

const { unpaid, paid, shipped, completed, closed } = orderStatus

/** "待提货" */
export function orderStatusText({ status, deliveryType, commentStatus }: TradeOrder) {
  if (status === paid && deliveryType === deliveryTypes.pickUp) return '待提货'
  if (status === completed && !commentStatus) return '待评价'
  return { [unpaid]: '待付款', [paid]: '待发货', [shipped]: '待收货', [completed]: '已完成' }[status] ?? '已关闭'
}

/** A sentence about where it stands. */
export function orderStatusHint(order: TradeOrder) {
  const { status, deliveryType, commentStatus, refundPrice, closeReason } = order
  if (status === unpaid) return '请尽快付款，超时订单会自动取消'
  if (status === paid) return deliveryType === deliveryTypes.pickUp ? '请凭核销码到门店提货' : '商家正在准备商品'
  if (status === shipped) return '包裹已寄出，收到后请确认收货'
  if (status === completed) return commentStatus ? '交易已完成，感谢惠顾' : '说说使用感受，分享给想买的人'
  if (closeReason && !refundPrice) return closedText(closeReason)
  if (closeReason) return `${closeReason}，款项已退回`
  return refundPrice ? '款项已退回' : refundedPoints(order) ? '积分已退回' : '订单已取消'
}
/** "该团已满员，订单已关闭" */
export const closedText = (reason: string) => `${reason}，订单已关闭`

/** Its group went on without him, or wasn't filled in time: he may open one of his own. */
export const hasLostGroup = ({ type, closeReason }: TradeOrder) => type === orderTypes.combination && closeReason !== ''

/** How its status is coloured, by a class of this name. */
export const orderStatusColor = ({ status }: Pick<TradeOrder, 'status'>) =>
  ({ [unpaid]: 'danger-color', [completed]: 'success-color', [closed]: 'info-color' })[status] ?? 'warning-color'

export type OrderButton = 'combination' | 'confirm' | 'express' | 'cancel' | 'comment' | 'delete' | 'pay'

/** What its member can do with it. */
export function orderButtons(order: MembersOrder): OrderButton[] {
  const { status, logisticsNo, commentStatus, combinationRecordId } = order
  const can: Record<OrderButton, boolean> = {
    combination: Boolean(combinationRecordId),
    confirm: status === shipped,
    express: logisticsNo !== '' && status !== closed,
    cancel: status === unpaid,
    comment: status === completed && !commentStatus,
    delete: status === completed || status === closed,
    pay: status === unpaid,
  }
  return (Object.keys(can) as OrderButton[]).filter(name => can[name])
}

/** Its member may ask for the money of this line. */
export const canAskBack = ({ status }: TradeOrder, { isRefunded, afterSaleStatus, status_text }: TradeOrderItem) =>
  status !== unpaid && status !== closed && !isRefunded && afterSaleStatus === itemAfterSale.none && !status_text

/** Its buyer hasn't said what he thinks of it; what was refunded needs no comment. */
export const lacksComment = ({ commentStatus, isRefunded }: TradeOrderItem) => !commentStatus && !isRefunded

/** All others are refunded. */
export const isLastOf = ({ items }: TradeOrder, itemId: number) =>
  items.every(({ id, isRefunded }) => isRefunded || id === itemId)

/** What comes back for a line: with the last one also the freight, if nothing was sent. */
export const refundOf = (order: TradeOrder, { id, payPrice }: TradeOrderItem) =>
  payPrice + (order.status === paid && isLastOf(order, id) ? order.deliveryPrice : 0)

/** The points that come back with a line: what they paid of it, or what was wanted for it. Only single lines cost points. */
export const pointsBack = (
  { usePoint }: Pick<TradeOrder, 'usePoint'>,
  { pointPrice }: Pick<TradeOrderItem, 'pointPrice'>,
) => pointPrice + usePoint

/** What refunds have given back in points so far. */
export const refundedPoints = (order: TradeOrder) =>
  order.items.reduce((sum, item) => sum + (item.isRefunded ? pointsBack(order, item) : 0), 0)

/** "¥12.00、200 积分", without what is none */
export const worthText = (fen: number, points: number, sign = '¥') =>
  [fen || !points ? sign + fenToYuan(fen) : '', points ? `${points} 积分` : ''].filter(Boolean).join('、')

/** Unpaid ones hold goods that others want. */
export const mostUnpaid = 10
/** Pieces of one variant that somebody's unpaid orders hold together. */
export const mostHeld = 20
/** Whoever has let so many orders go unpaid within a day holds nothing more. */
export const mostLapsed = 3

/** Pieces of one variant in an order. */
export const mostPieces = 999

/** Of whoever fetches the goods: 2 to 16 Chinese characters, letters, digits or underscores. */
export const isReceiverName = (name: string) => /^[\u4E00-\u9FA5\w]{2,16}$/.test(name)
