// What a trend chart says beside its lines.
import { type Day, toDateString } from './date'
import { toNumber } from './value'

export interface TrendSeries {
  name: string
  data: readonly number[]
  /** `#RRGGBB` */
  color?: string
  /** Only `false` hides it. */
  visible?: boolean
}
export interface TrendData {
  /** Days, or any other names: one a point. */
  categories?: readonly (Day | string)[]
  /** The day of the user's first record: what lies before it says nothing about him. */
  since?: Day | undefined
  series?: readonly TrendSeries[]
}

export const seriesPalette = [
  '#1D4ED8',
  '#16A34A',
  '#F59E0B',
  '#EF4444',
  '#8B5CF6',
  '#EC4899',
  '#14B8A6',
  '#F97316',
] as const
export const seriesOf = ({ series = [] }: TrendData) =>
  series.map((each, i) => ({ ...each, color: each.color || seriesPalette[i % seriesPalette.length]! }))

/** "01/31"; what is no day stays as it is. */
export const categoryText = (category = '') =>
  /^\d{4}-/.test(category) ? toDateString(category).slice(5).replace('-', '/') : category

/** "1.2M", "5.8K", "83" */
export function shortNumber(value: number) {
  if (value >= 1_000_000) return `${(value / 1_000_000).toFixed(1)}M`
  return value >= 1000 ? `${(value / 1000).toFixed(1)}K` : String(Math.round(value))
}

/** Five values from the lowest point to the highest, each in words of its own: a small span gets decimals. */
export function axisValues(points: readonly number[]) {
  const [min, max] = [Math.min(...points), Math.max(...points)]
  if (min === max) return [{ value: min, text: String(min) }]
  const step = (max - min) / 4
  const values = [0, 1, 2, 3, 4].map(i => min + step * i)
  const short = values.map(shortNumber)
  const decimals = Math.max(0, Math.ceil(-Math.log10(step)))
  const isClear = new Set(short).size === short.length && decimals === 0
  return values.map((value, i) => ({
    value,
    text: isClear ? short[i]! : String(Number(value.toFixed(decimals))),
  }))
}

const sumOf = (points: readonly number[]) => points.reduce((sum, point) => sum + toNumber(point), 0)
const meanOf = (points: readonly number[]) => sumOf(points) / points.length

/** How much more there was in the second half of the time than in the first, in percent. */
export function trendOf(points: readonly number[]) {
  const half = Math.floor(points.length / 2)
  const before = half ? meanOf(points.slice(0, half)) : 0
  return before > 0 ? Math.round(((meanOf(points.slice(half)) - before) / before) * 100) : 0
}

/** So many days of his own, before anybody is told where he is going. */
const enoughDays = 14

/** The trend of points that belong to these days, beginning with the first day on which there was anything to count. */
export function trendSince(points: readonly number[], { categories = [], since }: TrendData) {
  if (!since) return trendOf(points)
  const own = points.filter((_, i) => (categories[i] ?? '') >= since)
  const half = Math.floor(own.length / 2)
  const difference = Math.abs(sumOf(own.slice(half)) - sumOf(own.slice(0, half)))
  // one day alone makes no trend: two salaries in one half and one in the other, say
  return own.length < enoughDays || difference < 2 * Math.max(...own) ? 0 : trendOf(own)
}

export const totalText = (points: readonly number[]) => shortNumber(sumOf(points))
