// Flash sales: each day anew, in a slot of the shop's day. Amounts are fen, times milliseconds.
import type { Times } from './activity'

export interface SeckillConfig {
  id: number
  /** Times of the shop's day: "08:00". The last slot may end at "24:00". */
  startTime: string
  endTime: string
  sliderPicUrls: string[]
}

export interface SeckillActivity extends Times {
  id: number
  name: string
  spuId: number
  /** What is left. */
  stock: number
  totalStock: number
  /** Of one order, and of all that one member makes while it lasts; 0 is no limit. */
  singleLimitCount: number
  totalLimitCount: number
  products: { skuId: number; seckillPrice: number; stock: number }[]
}

const hour = 3_600_000
const day = 24 * hour
/** The shop's days are those of Shanghai, whoever looks from where. */
const ahead = 8 * hour

/** When a slot is on the day of a moment. */
export function slotOn(at: number, { startTime, endTime }: Pick<SeckillConfig, 'startTime' | 'endTime'>): Times {
  const midnight = Math.floor((at + ahead) / day) * day - ahead
  const time = (text: string) => {
    const [hours = 0, minutes = 0] = text.split(':').map(Number)
    return midnight + hours * hour + minutes * 60_000
  }
  return { startTime: time(startTime), endTime: time(endTime) }
}

/** When it is now or, if it is over for today, next. */
export function nextSlot(at: number, slot: Pick<SeckillConfig, 'startTime' | 'endTime'>) {
  const today = slotOn(at, slot)
  return at < today.endTime ? today : slotOn(at + day, slot)
}

/** How many one may buy at once: the lowest of what limits it. */
export const mostOf = (...limits: number[]) => {
  const real = limits.filter(limit => limit > 0)
  return real.length ? Math.min(...real) : undefined
}
