// What the analytics page shows of a plugin. Nobody counts any of it by the day: the page says that these are samples.
import { addDays, type Day } from './date'
import { shortDate, weekdaysFrom } from './month'
import type { Plugin } from './plugin'

/** `scale` is the part of all downloads that falls into the period, `days` how many the trend shows. */
export const figurePeriods = [
  { value: '7d', text: '7天', scale: 0.1, days: 7 },
  { value: '30d', text: '30天', scale: 0.3, days: 30 },
  { value: '90d', text: '90天', scale: 0.6, days: 90 },
  { value: 'all', text: '全部', scale: 1, days: 30 },
] as const
type FigurePeriod = (typeof figurePeriods)[number]

/** "999", "1.2k", "3.4w" */
export function shortCount(count: number) {
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}w`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

/** `random` gives numbers from 0 up to 1. */
export function pluginFigures(plugin: Plugin, period: FigurePeriod, today: Day, random: () => number) {
  const { downloadCount, installCount, averageRating, ratingCount } = plugin
  const { scale, days } = period
  const income = downloadCount * (plugin.price ?? 0) * scale * 0.1
  const downloads = Math.floor(downloadCount * scale)
  const between = (least: number, most: number) => least + Math.floor((most - least + 1) * random())

  const dayNames = weekdaysFrom(0)
  const trend = Array.from({ length: days }, (_, i) => {
    const day = addDays(today, i + 1 - days)
    return {
      label: days > 7 ? shortDate(day) : dayNames[new Date(day).getUTCDay()]!,
      value: Math.floor((downloads * (0.5 + 0.5 * random())) / days),
    }
  })

  /** Most people give about the mean. */
  const weights = new Map([
    [0, [40, 20]],
    [-1, [15, 15]],
    [1, [10, 10]],
  ])
  const ratings = [5, 4, 3, 2, 1].map(stars => {
    const [least = 0, more = 10] = weights.get(stars - Math.round(averageRating)) ?? []
    const percent = least + more * random()
    return { stars, count: Math.floor(((ratingCount || 100) * percent) / 100), percent: Math.floor(percent) }
  })

  return {
    downloads: { value: downloads, change: between(-10, 19) },
    installs: { value: Math.floor(installCount * scale), change: between(-5, 19) },
    revenue: { value: Math.floor(income), change: between(-15, 24) },
    rating: { value: averageRating, change: 0.4 * random() - 0.2 },
    sales: Math.floor(downloadCount * scale * 0.3),
    refunds: Math.floor(downloadCount * scale * 0.02),
    netRevenue: Math.floor(income * 0.98),
    trend,
    ratings,
  }
}
