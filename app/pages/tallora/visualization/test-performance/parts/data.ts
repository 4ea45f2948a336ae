/*
 * Makes up random figures for five charts, each set in the shape that its chart is given. Trend
 * and activity share one row of days that ends today; the figures are drawn anew with each call.
 */
import { addDays } from '#core/date'
import { shortDate } from '#core/month'
import { today } from '@/marlo/helper/today'

/**
 * Both bounds can come up: 0 and 9 give ten possible values.
 */
const numbers = (count: number, least: number, most: number) =>
  Array.from({ length: count }, () => least + Math.floor(Math.random() * (most - least + 1)))

/** Invented figures of a year, as many as a chart will ever have to draw. */
export function largeData() {
  // The offsets run from -364 to 0, so the oldest day comes first.
  const days = Array.from({ length: 365 }, (_, i) => addDays(today.value, i - 364))
  const counts = numbers(365, 0, 9)
  const up = numbers(150, 4, 13)
  const names = numbers(150, 0, 999)
  // The hue moves by `turn` per item: 18 spreads 20 items over the full 360 degrees, 12 does it
  // for 30.
  const items = (name: string, values: number[], turn: number) => ({
    items: values.map((value, i) => ({
      label: `${name} ${i + 1}`,
      value,
      color: `hsl(${(turn * i) % 360}, 70%, 50%)`,
    })),
  })
  return {
    trend: {
      categories: days.map(shortDate),
      series: [
        { name: 'Tasks Completed', data: numbers(365, 5, 24), color: '#3B82F6' },
        { name: 'Goals Progress', data: numbers(365, 10, 39), color: '#10B981' },
      ],
    },
    activity: { activities: Object.fromEntries(days.map((day, i) => [day, counts[i]!])) },
    scatter: { points: numbers(150, 1, 20).map((x, i) => ({ x, y: up[i]!, label: `Point ${names[i]}` })) },
    pie: items('Category', numbers(20, 50, 549), 18),
    bar: items('Month', numbers(30, 500, 2499), 12),
  }
}
