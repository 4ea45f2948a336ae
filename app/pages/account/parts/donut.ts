import type { CategoryShare } from '#core/account'
import { categoryColor } from '#core/accountCategory'

/** Where each share begins and ends on the ring, in degrees. */
function segmentsOf(shares: readonly CategoryShare[]) {
  const total = shares.reduce((sum, { amount }) => sum + amount, 0)
  if (total <= 0) return []
  let end = 0
  return shares.map(({ category, amount }, i) => {
    const start = end
    end = i === shares.length - 1 ? 360 : start + (amount / total) * 360
    return { category, start, end }
  })
}
const conic = (colors: readonly string[]) => `conic-gradient(${colors.join(', ')})`

/** The shares as a ring: the background of an element that is round. */
export function donut(shares: readonly CategoryShare[]) {
  const colors = segmentsOf(shares).map(
    ({ category, start, end }) => `${categoryColor(category)} ${start}deg ${end}deg`,
  )
  return conic(colors.length ? colors : ['#E5E7EB 0deg 360deg'])
}

/** Lines between them, to lie over the ring: several categories have one colour. */
export function donutLines(shares: readonly CategoryShare[]) {
  const lines = segmentsOf(shares).flatMap(({ start, end }) => {
    const line = start + Math.min(2, (end - start) / 3)
    return [`var(--color-card) ${start}deg ${line}deg`, `transparent ${line}deg ${end}deg`]
  })
  return lines.length > 2 ? conic(lines) : 'none'
}
