// What an order costs: its variants' own prices, and the steps that change them. All in whole fen.

/** Pieces of one variant, and what is to be paid for them together. */
export interface PriceLine {
  spuId: number
  skuId: number
  categoryId: number
  /** Of one piece, before any step. */
  price: number
  count: number
  payPrice: number
  /** What points paid of it. */
  pointPrice: number
}

export interface Priced {
  lines: readonly PriceLine[]
  /** Freight, which belongs to no line. */
  deliveryPrice: number
}

/** Gets what the steps before it made, and answers what it changes. */
export type PriceStep = (priced: Priced) => Partial<Priced>

/** The steps that there may be, in their order. */
export const priceSteps = ['discount', 'activity', 'reward', 'freight', 'coupon', 'points'] as const
export type PriceStepName = (typeof priceSteps)[number]

const freight = 800
const freeFrom = 5900
/** For a parcel with so much in it. */
export const freightOf = (goods: number) => (goods < freeFrom ? freight : 0)

export const toPay = (lines: readonly { payPrice: number }[]) => lines.reduce((sum, { payPrice }) => sum + payPrice, 0)

/**
 * Takes so much off, but no more than there is to pay: from each line its share, to the fen, on which refunds rest. Lines
 * that aren't meant stay as they are.
 */
export function takeOff<Line extends { payPrice: number }>(
  lines: readonly Line[],
  amount: number,
  isMeant: (line: Line) => boolean = () => true,
): Line[] {
  const total = toPay(lines.filter(isMeant))
  const share = total && Math.min(amount, total) / total
  let before = 0
  return lines.map(line => {
    if (!isMeant(line)) return line
    const from = Math.round(before * share)
    before += line.payPrice
    return { ...line, payPrice: line.payPrice - (Math.round(before * share) - from) }
  })
}

/**
 * The price of so many goods. Its figures always add up: `payPrice` is `totalPrice` and the freight, less what the steps
 * took off.
 */
export function priceOf<Goods extends Omit<PriceLine, 'payPrice' | 'pointPrice'>>(
  goods: readonly Goods[],
  steps: Partial<Record<PriceStepName, PriceStep>> = {},
) {
  let lines = goods.map(line => ({ ...line, payPrice: line.price * line.count, pointPrice: 0 }))
  let deliveryPrice = 0
  const totalPrice = toPay(lines)
  /** What each step took off. */
  const taken: Partial<Record<PriceStepName, number>> = {}
  for (const name of priceSteps) {
    const next = steps[name]?.({ lines, deliveryPrice })
    if (!next) continue
    const before = toPay(lines)
    deliveryPrice = next.deliveryPrice ?? deliveryPrice
    // no step pays anybody for taking the goods
    if (next.lines)
      lines = lines.map((line, i) => {
        const payPrice = Math.max(0, next.lines![i]!.payPrice)
        return { ...line, payPrice, ...(name === 'points' && { pointPrice: line.payPrice - payPrice }) }
      })
    taken[name] = before - toPay(lines)
  }
  const off = (...names: PriceStepName[]) => names.reduce((sum, name) => sum + (taken[name] ?? 0), 0)
  return {
    lines,
    deliveryPrice,
    taken,
    totalPrice,
    discountPrice: off('discount', 'activity', 'reward'),
    couponPrice: off('coupon'),
    pointPrice: off('points'),
    payPrice: toPay(lines) + deliveryPrice,
  }
}
