// Named amounts, as pie and bar charts show them.
import { sumYuan, yuanText } from './money'
import { textOf, toNumber } from './value'

export interface ChartItem {
  /** The first of these that says anything is the name. */
  label?: string
  category?: string
  name?: string
  value?: number | string
  color?: string
}
export interface ChartEntry {
  label: string
  value: number
  /** With one decimal; 0 where all amounts together are nothing. */
  percent: string | 0
  color: string
}

export const categoryPalette = [
  '#1D4ED8',
  '#16A34A',
  '#F59E0B',
  '#EF4444',
  '#8B5CF6',
  '#EC4899',
  '#14B8A6',
  '#6366F1',
  '#F97316',
  '#06B6D4',
  '#84CC16',
  '#D946EF',
] as const

const oneDecimal = (value: number) => (Math.round(Number((value * 10).toPrecision(15))) / 10).toFixed(1)

export function chartEntries(items: readonly ChartItem[] = []): ChartEntry[] {
  const values = items.map(({ value }) => toNumber(value))
  const total = values.reduce((sum, value) => sum + value, 0)
  return items.map(({ label, category, name, color }, i) => ({
    label: label || category || textOf(name),
    value: values[i]!,
    percent: total > 0 ? oneDecimal((values[i]! / total) * 100) : 0,
    color: color || categoryPalette[i % categoryPalette.length]!,
  }))
}

/** No phone has room for more bars, and nobody tells more slices apart. */
const mostDrawn = 100
/** As many as can be drawn. What is left of a whole is one more part of it. */
export function drawnEntries(entries: readonly ChartEntry[], isWhole: boolean) {
  const [drawn, rest] = [entries.slice(0, mostDrawn), entries.slice(mostDrawn)]
  if (!isWhole || !rest.length) return drawn
  const value = rest.reduce((sum, entry) => sum + entry.value, 0)
  return chartEntries([...drawn, { label: `其余 ${rest.length} 项`, value }])
}

export const largestFirst = (entries: readonly ChartEntry[]) => [...entries].sort((a, b) => b.value - a.value)

/** "1.2万", "5.8k", "83" */
export function compactNumber(value: number) {
  if (value >= 10_000) return `${oneDecimal(value / 10_000)}万`
  return value >= 1000 ? `${oneDecimal(value / 1000)}k` : String(Math.round(value))
}

/** How a chart writes its amounts. Money is told to the fen. */
export const chartTexts = (isMoney: boolean) => ({
  value: isMoney ? yuanText : String,
  total: (entries: readonly ChartEntry[]) => {
    const values = entries.map(({ value }) => value)
    return isMoney ? yuanText(sumYuan(values)) : compactNumber(values.reduce((sum, value) => sum + value, 0))
  },
})

export function entryStats(entries: readonly ChartEntry[]) {
  const values = entries.map(({ value }) => value)
  const total = values.reduce((sum, value) => sum + value, 0)
  return { maxValue: Math.max(...values), minValue: Math.min(...values), average: oneDecimal(total / values.length) }
}

/** The highest that a bar can be: the largest amount, or all of it. 5 % of something don't fill a chart. */
export const endOfBars = (entries: readonly ChartEntry[], unit = '') =>
  Math.max(unit === '%' ? 100 : 0, ...entries.map(({ value }) => value))

/** Where lines cross a bar chart whose highest bar is `most`. */
export function gridTicks(most: number) {
  const step = Math.ceil(most / 5)
  const ticks = [0, step, 2 * step, 3 * step, 4 * step, most].filter(tick => tick === 0 || tick <= most)
  return [...new Set(ticks)]
}
