// A shopper wants his money back for one line of an order.
import type { Property } from './goods'

export const afterSaleStatus = {
  applied: 10,
  /** The shop waits for the parcel. */
  agreed: 20,
  sentBack: 30,
  refunded: 50,
  cancelled: 61,
  refused: 62,
  /** After a look at the parcel. */
  refusedParcel: 63,
} as const

export const afterSaleWays = { refund: 10, return: 20 } as const
export type AfterSaleWay = (typeof afterSaleWays)[keyof typeof afterSaleWays]

export const wayText = (way: number) => (way === afterSaleWays.refund ? '仅退款' : '退款退货')

/** A request, with what its line was called when it was ordered. Amounts are whole fen, times milliseconds. */
export interface AfterSale {
  id: number
  /** The number that people see. */
  no: string
  /** One of `afterSaleStatus`. */
  status: number
  way: AfterSaleWay
  refundPrice: number
  /** What comes back in points. */
  refundPoint: number
  spuName: string
  picUrl: string
  properties: Property[]
  count: number
  applyReason: string
  applyDescription: string
  applyPicUrls: string[]
  /** What the shop says to that. */
  whyRefused: string
  /** Where the goods are to be sent; empty until the shop has agreed to that. */
  returnAddress: string
  createTime: number
  /** The last change of its status. */
  updateTime: number
}

/** What one side or the other did. */
export interface AfterSaleLog {
  id: number
  content: string
  createTime: number
}

const { applied, agreed, sentBack, refunded, cancelled, refused, refusedParcel } = afterSaleStatus

/** By status: what it is called, and a sentence about it. */
const told: Record<number, [text: string, hint: string]> = {
  [applied]: ['申请中', '等待商家处理'],
  [agreed]: ['待寄回', '商家已同意，请寄回商品并填写物流单号'],
  [sentBack]: ['退货中', '商品已寄出，等待商家收货'],
  [refunded]: ['已退款', '款项已退回'],
  [cancelled]: ['已取消', '申请已撤销'],
  [refused]: ['已拒绝', '商家拒绝了申请'],
  [refusedParcel]: ['已拒绝', '商家查看商品后拒绝了退款'],
}
export const afterSaleStatusText = ({ status }: AfterSale) => told[status]?.[0] ?? '处理中'
export function afterSaleStatusHint({ status, refundPrice, refundPoint, whyRefused }: AfterSale) {
  if (status === refunded && !refundPrice && refundPoint) return '积分已退回'
  return [told[status]?.[1] ?? '商家正在处理', whyRefused].filter(Boolean).join('：')
}

export const canCancel = ({ status }: AfterSale) => status === applied || status === agreed
export const canSendBack = ({ status }: AfterSale) => status === agreed
/** It ended without a refund. */
export const isTurnedDown = ({ status }: AfterSale) => status > refunded

/** How far it is: applied for, at work, done. */
export const afterSaleStep = ({ status }: AfterSale) =>
  status === applied ? 0 : status === agreed || status === sentBack ? 1 : 2

/** What shoppers choose from. */
export const afterSaleReasons: Record<AfterSaleWay, readonly string[]> = {
  [afterSaleWays.refund]: ['不想要了', '拍错或多拍', '没有按时发货', '没有收到货', '与商家协商一致', '其他'],
  [afterSaleWays.return]: ['质量问题', '与描述不符', '少发或错发', '收到时已损坏', '七天无理由退货', '其他'],
}
