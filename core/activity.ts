// Activities sell goods for a while, at a price of their own. Amounts are fen, times milliseconds.
import type { SkuNow, Spu } from './goods'

/** Each is what people read of it. */
export const ActivityStatus = { WAIT_START: '未开始', STARTED: '进行中', END: '已结束' } as const

export interface Times {
  startTime: number
  endTime: number
}

export function activityStatusAt({ startTime, endTime }: Times, at: number) {
  if (at < startTime) return ActivityStatus.WAIT_START
  return at > endTime ? ActivityStatus.END : ActivityStatus.STARTED
}

interface Offered extends Times {
  isRenewed: boolean
  /** The shop has ended it, until it takes it up again. */
  isEnded: boolean
}

/**
 * The time that counts now: what renews itself begins anew as soon as it is over. What the shop has ended lasts no longer: it
 * ends when it begins.
 */
export function runAt({ startTime, endTime, isRenewed, isEnded }: Offered, at: number): Times {
  const length = endTime - startTime
  const past = isRenewed && at >= endTime ? Math.floor((at - startTime) / length) * length : 0
  return { startTime: startTime + past, endTime: isEnded ? startTime + past : endTime + past }
}

/** Whether it counts now. The moment in which it ends belongs to its next time. */
export const isRunning = ({ startTime, endTime }: Times, at: number) => startTime <= at && at < endTime

/** What an activity makes of one variant; without a price or a stock of its own that stays as it is. */
export type Offer = Pick<SkuNow, 'limitCount' | 'point' | 'pointPrice'> & {
  skuId: number
  price?: number
  stock?: number
}

/** The goods as an activity sells them. Nothing is left of a variant that it doesn't name. */
export function offered(spu: Spu, offers: readonly Offer[]): Spu {
  const skus = (spu.skus ?? []).map(sku => {
    const { skuId, price, stock, ...more } = offers.find(({ skuId }) => skuId === sku.id) ?? { stock: 0 }
    return { ...sku, ...more, price: price || sku.price, stock: Math.max(0, Math.min(sku.stock, stock ?? Infinity)) }
  })
  return {
    ...spu,
    skus,
    price: Math.min(spu.price, ...offers.flatMap(({ price }) => price || [])),
    stock: skus.reduce((sum, { stock }) => sum + stock, 0),
  }
}

/** In whole percent, rounded down. */
export const soldPercent = ({ stock, totalStock }: { stock: number; totalStock: number }) =>
  totalStock > 0 ? Math.floor(((totalStock - stock) * 100) / totalStock) : 0
