/** Who brings the parcels. New ones go to the end: their place is their id. */
export const couriers = [
  '顺丰速运',
  '中通快递',
  '圆通速递',
  '申通快递',
  '韵达快递',
  '极兔速递',
  '京东快递',
  '邮政EMS',
].map((name, i) => ({ id: i + 1, name }))

/** Where a parcel was, as the shop wrote it. */
export interface ExpressTrack {
  content: string
  /** Milliseconds. */
  time: number
}
