// How two figures go together.

export interface ScatterPoint {
  x: number
  y: number
  label?: string
  color?: string
  highlight?: boolean
  anomaly?: boolean
}
export interface ScatterData {
  points?: readonly ScatterPoint[]
  /** From -1 to 1. */
  correlation?: number | null
  statistics?: { pointCount: number; xMax: number; yMax: number }
  recommendations?: readonly string[]
  quadrantAnalysis?: Readonly<Record<string, { label: string; count: number; description: string }>>
  scatterTitle?: string
}

/** Five values from the smallest to the largest; one, where all are the same. */
export function scatterAxis(values: readonly number[]) {
  const [min, max] = values.length ? [Math.min(...values), Math.max(...values)] : [0, 100]
  return { min, max, ticks: min === max ? [min] : [0, 1, 2, 3, 4].map(i => min + ((max - min) * i) / 4) }
}

export function tickText(value: number) {
  if (Number.isInteger(value)) return String(value)
  return Math.abs(value) >= 1000 ? `${(value / 1000).toFixed(1)}k` : value.toFixed(1)
}
export const pointText = (value: number) => (Number.isInteger(value) ? String(value) : value.toFixed(2))

function sumsOf(points: readonly ScatterPoint[]) {
  const sum = (of: (point: ScatterPoint) => number) => points.reduce((all, point) => all + of(point), 0)
  const [n, x, y] = [points.length, sum(point => point.x), sum(point => point.y)]
  return {
    n,
    x,
    y,
    /** How x and y vary, alone and together. */
    xx: n * sum(point => point.x ** 2) - x ** 2,
    yy: n * sum(point => point.y ** 2) - y ** 2,
    xy: n * sum(point => point.x * point.y) - x * y,
  }
}

/** The line that lies closest to all points, from the left to the right; none where they stand one above the other. */
export function trendLine(points: readonly ScatterPoint[]) {
  const { n, x, y, xx, xy } = sumsOf(points)
  if (n < 2 || xx <= 0) return undefined
  const slope = xy / xx
  const intercept = (y - slope * x) / n
  const [across, up] = [scatterAxis(points.map(point => point.x)), scatterAxis(points.map(point => point.y))]
  const at = (x: number) => ({ x, y: Math.min(up.max, Math.max(up.min, slope * x + intercept)) })
  return { from: at(across.min), to: at(across.max), slope, intercept }
}

/** Days from which on a correlation says anything. */
const enough = 10
export function correlationOf(points: readonly ScatterPoint[]) {
  const { n, xx, yy, xy } = sumsOf(points)
  return n >= enough && xx > 0 && yy > 0 ? xy / Math.sqrt(xx * yy) : null
}

export function correlationWords(r: number) {
  const size = Math.abs(r)
  const [strength] = [['强', 0.7] as const, ['中等', 0.4] as const, ['弱', 0.2] as const].find(
    ([, least]) => size >= least,
  ) ?? ['极弱']
  const [up, down] = size >= 0.7 ? ['📈', '📉'] : size >= 0.4 ? ['↗️', '↘️'] : ['➡️', '➡️']
  return {
    icon: r >= 0 ? up : down,
    text: `${strength}${r >= 0 ? '正' : '负'}相关`,
    badge: `相关系数: ${r >= 0 ? '+' : ''}${r.toFixed(3)}`,
  }
}
