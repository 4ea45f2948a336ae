// Orders of the shop. Amounts are whole fen, times milliseconds.
import type { DeliveryType, Property } from './goods'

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
  /** For all pieces, after everything that was taken off. */
  payPrice: number
  /** Also when the whole order was closed, without a request for this line. */
  isRefunded: boolean
  /** One of `itemAfterSale`. */
  afterSaleStatus: number
  afterSaleId: number
}

export interface TradeOrder {
  id: number
  /** The number that people see. */
  no: string
  /** 0 is an ordinary one. */
  type: number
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
  /** Whoever shows it gets the goods. Empty until they are paid for. */
  pickUpVerifyCode: string
  logisticsName: string
  logisticsNo: string
  createTime: number
  items: TradeOrderItem[]
}

/** Unpaid ones hold goods that others want. */
export const mostUnpaid = 10

/** Of whoever fetches the goods: 2 to 16 Chinese characters, letters, digits or underscores. */
export const isReceiverName = (name: string) => /^[\u4E00-\u9FA5\w]{2,16}$/.test(name)
