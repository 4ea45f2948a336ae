// A shopper wants his money back for one line of an order.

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

/** What shoppers choose from. */
export const afterSaleReasons: Record<AfterSaleWay, readonly string[]> = {
  [afterSaleWays.refund]: ['不想要了', '拍错或多拍', '没有按时发货', '没有收到货', '与商家协商一致', '其他'],
  [afterSaleWays.return]: ['质量问题', '与描述不符', '少发或错发', '收到时已损坏', '七天无理由退货', '其他'],
}
