/*
 * Turns chart data and options into a drawing: a function that waits for a look and then returns a
 * configuration in the shape Chart.js takes. Names, colours and opacity are worked out beforehand,
 * and only what depends on the look is left to the inner function. `isEmpty` lets a caller find
 * out first whether there is anything to draw.
 */
import { gridOf, pluginsOf, ticksOf } from '../m-drawing/drawings'
import type { Drawing } from '../m-drawing/look'
import type { ChartColorSet } from './themes'

interface Part {
  name: string
  value: number
}
export interface BaseData {
  categories?: readonly string[]
  /** A pie has one, whose data are named. */
  series?: readonly { name?: string; data?: readonly (number | Part)[] }[]
}
export interface BaseOptions {
  color?: readonly string[]
  /** Above, at the right, below and at the left. */
  padding?: readonly [number, number, number, number]
  xAxis?: { disableGrid?: boolean; axisLineColor?: string }
  /**
   * Only the first entry is read; without a `min` in it the axis gets no fixed start.
   */
  yAxis?: { data?: readonly { min?: number }[] }
  extra?: { line?: { type?: 'curve' | 'straight'; width?: number }; area?: { opacity?: number } }
}

/** What holds unless a page says otherwise: a key that it gives replaces all that stands here under that key. */
export const defaultOptions = ({ palette, primary }: ChartColorSet): Required<BaseOptions> => ({
  color: palette,
  padding: [12, 12, 0, 12],
  xAxis: { disableGrid: true, axisLineColor: primary },
  yAxis: { data: [{ min: 0 }] },
  extra: { line: { type: 'curve', width: 2 }, area: { opacity: 0.2 } },
})

/**
 * Once `series` is given, the categories no longer matter: it is empty when no series has data,
 * which also holds for an empty list. A point of 0 counts as data.
 */
export function isEmpty({ categories = [], series }: BaseData = {}) {
  return series ? series.every(({ data = [] }) => !data.length) : !categories.length
}

/**
 * A missing point counts as 0, which also covers an index past the end of the data.
 */
const amountOf = (point: number | Part = 0) => (typeof point === 'number' ? point : point.value)

export function baseDrawing(
  type: string,
  { categories = [], series = [] }: BaseData,
  opts: Required<BaseOptions>,
): Drawing {
  const { color, padding, xAxis, yAxis, extra } = opts
  const [top, right, bottom, left] = padding
  // Starts over when the colours run out: with five, the sixth series (index 5) gets the first
  // again. An empty list gives an empty text.
  const colorAt = (i: number) => color[i % color.length] ?? ''
  const min = yAxis.data?.[0]?.min
  // The slices come from the first series alone, and plain numbers are left out since they have no
  // name.
  const parts = (series[0]?.data ?? []).filter(point => typeof point === 'object')
  const names = type === 'pie' ? parts.map(({ name }) => name) : categories
  // An opacity of 0.2 gives 51, in hex `33`, which is hung on the colour below: `#1D4ED8` becomes
  // `#1D4ED833`. So a line's colours must be written with six hex digits. The padding keeps small
  // values at two digits, and 0 turns the fill off.
  const opacity = Math.round((extra.area?.opacity ?? 0) * 255)
  return look => ({
    type: type === 'pie' ? 'pie' : type === 'column' ? 'bar' : 'line',
    data: {
      labels: [...names],
      datasets: series.map(({ name = '', data = [] }, i) => ({
        label: name,
        data: data.map(amountOf),
        borderColor: type === 'pie' ? look.ground : colorAt(i),
        backgroundColor:
          type === 'pie'
            ? parts.map((_, part) => colorAt(part))
            : colorAt(i) + (type === 'line' ? opacity.toString(16).padStart(2, '0') : ''),
        ...(type === 'column' && { borderRadius: 4 }),
        ...(type === 'line' && {
          borderWidth: extra.line?.width ?? 2,
          cubicInterpolationMode: extra.line?.type === 'straight' ? 'default' : 'monotone',
          fill: opacity > 0,
          pointBackgroundColor: look.ground,
        }),
      })),
    },
    options: {
      interaction: type === 'pie' ? { mode: 'nearest', intersect: true } : { mode: 'index', intersect: false },
      layout: { padding: { top, right, bottom, left } },
      ...(type !== 'pie' && {
        scales: {
          x: {
            grid: { ...gridOf(look), display: !xAxis.disableGrid },
            border: { color: xAxis.axisLineColor ?? look.line },
            ticks: ticksOf(look),
          },
          y: {
            ...(min !== undefined && { min }),
            grid: gridOf(look),
            border: { dash: [2, 2] },
            ticks: { ...ticksOf(look), padding: 8 }, // points lie over the axis
          },
        },
      }),
      plugins: pluginsOf(
        look,
        index => names[index] ?? '',
        ({ datasetIndex, dataIndex }) => {
          // The label reads like `name: 7`, with the name of the series, not that of a slice. An
          // unknown series gives an empty name and 0.
          const { name = '', data = [] } = series[datasetIndex] ?? {}
          return `${name}: ${amountOf(data[dataIndex])}`
        },
      ),
    },
  })
}
