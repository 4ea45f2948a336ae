// How each kind of chart is drawn: its records, and the look of the place where it stands, make the library's options.
import type { ChartOptions, ChartType, Plugin, TooltipItem } from 'chart.js'
import { type ChartEntry, gridTicks } from '#core/chart'
import { pointText, type ScatterPoint, scatterAxis, tickText, trendLine } from '#core/chart-scatter'
import { axisValues, categoryText, type TrendSeries } from '#core/chart-trend'
import type { Drawing, Look } from './look'

/**
 * No rotation: the library would otherwise slant labels that stand too close.
 */
export const ticksOf = ({ text, font }: Look) => ({ color: text, font, maxRotation: 0 })
export const gridOf = ({ line }: Look) => ({ color: line, drawTicks: false })

/** A dark box tells the figures of the point that is chosen. */
export const pluginsOf = (
  { font }: Look,
  title: (index: number) => string,
  lines: (item: TooltipItem<ChartType>) => string | string[],
): NonNullable<ChartOptions['plugins']> => ({
  legend: { display: false },
  tooltip: {
    titleFont: font,
    bodyFont: font,
    boxPadding: 4,
    caretSize: 0,
    callbacks: { title: ([item]) => (item ? title(item.dataIndex) : ''), label: lines },
  },
})

/** Marks exactly these places on an axis. */
const at = (ticks: readonly { value: number; text: string }[]) => ({
  // Overrides the ticks the library has just built. Each call makes new objects, because the
  // library writes its labels onto them.
  afterBuildTicks: (axis: { ticks: { value: number }[] }) => {
    axis.ticks = ticks.map(({ value }) => ({ value }))
  },
  // Goes by position, not by value: the index fits because afterBuildTicks put in the same list in
  // the same order.
  texts: (_value: unknown, index: number) => ticks[index]?.text ?? '',
})

/**
 * The marks are worked out once, from all series together, since they share one y axis; the
 * returned function only adds the look. Long series are drawn lighter: 15 records have points of
 * radius 4, 16 to 45 have radius 2, from 46 on there are none, and above 120 the line thins to 1.
 */
export function trendDrawing(
  categories: readonly string[],
  series: readonly (TrendSeries & { color: string })[],
  showValues = true,
): Drawing {
  // The first mark becomes the axis's min and the last its max, so there must be at least one and
  // they must rise. With a single mark max is left to the library, as equal ends would give the
  // axis no height.
  const values = axisValues(series.flatMap(({ data }) => data))
  const axis = at(values)
  return look => ({
    type: 'line',
    data: {
      labels: categories.map(categoryText),
      datasets: series.map(({ name, data, color }) => ({
        label: name,
        data: [...data],
        borderColor: color,
        backgroundColor: `${color}20`,
        borderWidth: data.length > 120 ? 1 : 2,
        fill: 'start',
        pointBackgroundColor: look.ground,
        // points that touch one another would hide their line
        pointRadius: data.length > 45 ? 0 : data.length > 15 ? 2 : 4,
        pointHoverRadius: 5,
        clip: false,
      })),
    },
    options: {
      interaction: { mode: 'index', intersect: false },
      layout: { padding: { top: 8, right: 12 } },
      scales: {
        x: { grid: { display: false }, ticks: { ...ticksOf(look), maxTicksLimit: 7 } },
        y: {
          min: values[0]!.value,
          ...(values.length > 1 && { max: values.at(-1)!.value }),
          afterBuildTicks: axis.afterBuildTicks,
          border: { display: false },
          grid: gridOf(look),
          ticks: { ...ticksOf(look), display: showValues, autoSkip: false, callback: axis.texts },
        },
      },
      plugins: pluginsOf(
        look,
        index => categoryText(categories[index]),
        ({ datasetIndex, dataIndex }) => {
          // The defaults cover an index without a series or a value: a gap is told as 0.
          const { name = '', data = [] } = series[datasetIndex] ?? {}
          return `${name}: ${data[dataIndex] ?? 0}`
        },
      ),
    },
  })
}

/**
 * Colours, radii and the texts of the box are all found by a point's index, so the first dataset
 * must keep the order and length of `points`. The trend line comes after it as a dataset of its
 * own, or is left out when there is none.
 */
export function scatterDrawing(
  points: readonly ScatterPoint[],
  [xName, yName]: readonly [string, string],
  showTrend: boolean,
): Drawing {
  const line = showTrend ? trendLine(points) : undefined
  // Settles an axis in two steps: range and marks now, from the values; colours and font later,
  // when the look is known.
  const scale = (values: number[], name: string) => {
    // With min and max both 5 the axis runs from 4 to 6.
    const { min, max, ticks } = scatterAxis(values)
    const axis = at(ticks.map(value => ({ value, text: tickText(value) })))
    // a single value stands in the middle
    const span = min === max ? { min: min - 1, max: max + 1 } : { min, max }
    return (look: Look) => ({
      ...span,
      afterBuildTicks: axis.afterBuildTicks,
      grid: gridOf(look),
      // dots lie over the axis
      ticks: { ...ticksOf(look), padding: 10, autoSkip: false, callback: axis.texts },
      title: { display: true, text: name, color: look.text, font: look.font },
    })
  }
  const across = scale(
    points.map(({ x }) => x),
    xName,
  )
  const up = scale(
    points.map(({ y }) => y),
    yName,
  )
  // An anomaly is red even if the point brings a colour of its own.
  const colorOf = ({ anomaly, color = '#667eea' }: ScatterPoint) => (anomaly ? '#ef4444' : color)
  return look => ({
    type: 'scatter',
    data: {
      datasets: [
        {
          data: points.map(({ x, y }) => ({ x, y })),
          backgroundColor: points.map(colorOf),
          borderColor: look.ground,
          pointRadius: points.map(({ highlight }) => (highlight ? 8 : 6)),
          pointHoverRadius: 9,
          pointHitRadius: 16,
          clip: false,
        },
        ...(line
          ? [
              {
                type: 'line' as const,
                data: [line.from, line.to],
                borderColor: look.text,
                borderWidth: 1.5,
                borderDash: [5, 4],
                pointRadius: 0,
              },
            ]
          : []),
      ],
    },
    options: {
      interaction: { mode: 'nearest', intersect: true },
      layout: { padding: 8 },
      scales: { x: across(look), y: up(look) },
      plugins: pluginsOf(
        look,
        index => points[index]?.label || `数据点 ${index + 1}`,
        ({ dataIndex }) => {
          const { x = 0, y = 0 } = points[dataIndex] ?? {}
          return [`${xName}: ${pointText(x)}`, `${yName}: ${pointText(y)}`]
        },
      ),
    },
  })
}

/** What is said of an amount: "¥12.50 (25.0%)". */
type EntryText = (entry: ChartEntry) => string

/**
 * A slice instead of an index: where no entry stands it is empty, so entryText isn't called with
 * undefined.
 */
const entryPlugins = (look: Look, entries: readonly ChartEntry[], entryText: EntryText) =>
  pluginsOf(
    look,
    index => entries[index]?.label ?? '',
    ({ dataIndex }) => entries.slice(dataIndex, dataIndex + 1).map(entryText),
  )

/** What stands in a ring's hole: a figure, and what it counts. */
const holeOf = ({ text, font: { family, size } }: Look, lines: readonly string[]): Plugin => ({
  id: 'hole',
  // Runs once the chart is painted, so the text lies on top. The plugin is handed to the one chart
  // that needs it, not registered for all.
  afterDraw({ ctx, chartArea: { left, right, top, bottom } }) {
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillStyle = text
    for (const [i, line] of lines.entries()) {
      // At a text size of 10 the figure is 18px and stands 5 above the centre, the next line is
      // 10px and stands 12 below it. Every later line has that same offset, so there is room for
      // two lines only.
      ctx.font = i ? `${size}px ${family}` : `600 ${1.8 * size}px ${family}`
      // The last argument is the greatest width, half the chart area; a longer line is squeezed
      // into it. In a square area that stays inside the hole, which is 60% wide.
      ctx.fillText(line, (left + right) / 2, (top + bottom) / 2 + (i ? 1.2 : -0.5) * size, (right - left) / 2)
    }
  },
})

/**
 * Slices can't be negative, so such values are drawn as 0, while entryText still gets the entry
 * unchanged. A single entry has no border, which would cut a seam into the full ring.
 */
export const ringDrawing =
  (entries: readonly ChartEntry[], entryText: EntryText, centre: readonly string[]): Drawing =>
  look => ({
    type: 'doughnut',
    data: {
      labels: entries.map(entry => `${entry.label} ${entryText(entry)}`),
      datasets: [
        {
          data: entries.map(({ value }) => Math.max(0, value)),
          backgroundColor: entries.map(({ color }) => color),
          borderColor: look.ground,
          borderWidth: entries.length > 1 ? 1.5 : 0,
          hoverOffset: 10,
        },
      ],
    },
    options: {
      interaction: { mode: 'nearest', intersect: true },
      layout: { padding: 8 },
      cutout: '60%',
      plugins: entryPlugins(look, entries, entryText),
    } as ChartOptions,
    plugins: [holeOf(look, centre)],
  })

/** A name in at most two lines of so many Chinese characters. */
function inTwoLines(name: string, most: number) {
  const lines = ['', '']
  // Signs after U+2E7F, Chinese characters and emoji among them, count 1, the others 0.58. With
  // `most` at 4, six Latin letters fit (3.48) and a seventh (4.06) moves on.
  const widthOf = (text: string) => [...text].reduce((width, sign) => width + (sign > '\u2e7f' ? 1 : 0.58), 0)
  let line = 0
  for (const sign of name) {
    if (widthOf(lines[line]! + sign) > most) line++
    // Must come before the sign is added, as there is no third line to add to. Nine Chinese
    // characters with `most` at 4 give four, then three and "…": the eighth makes way for the
    // mark.
    if (line > 1) return [lines[0]!, `${[...lines[1]!].slice(0, -1).join('')}…`]
    lines[line] += sign
  }
  // A short name gives one line, an empty one gives none.
  return lines.filter(Boolean)
}

/**
 * `most` is the top of the y axis, so it should not lie below the largest value, or that bar is
 * cut off; 0 becomes 1 to give the axis some height. Small amounts still get a bar of 4 pixels.
 */
export function barDrawing(entries: readonly ChartEntry[], entryText: EntryText, most: number): Drawing {
  // Only the places of the grid lines count here; the y axis shows no labels, so the texts stay
  // empty.
  const axis = at(gridTicks(most).map(value => ({ value, text: '' })))
  return look => ({
    type: 'bar',
    data: {
      labels: entries.map(({ label }) => inTwoLines(label, 4)) as unknown as string[],
      datasets: [
        {
          data: entries.map(({ value }) => value),
          backgroundColor: entries.map(({ color }) => color),
          borderRadius: { topLeft: 6, topRight: 6 },
          maxBarThickness: look.font.size * 2.7,
          minBarLength: 4,
        },
      ],
    },
    options: {
      interaction: { mode: 'index', intersect: false },
      layout: { padding: { top: 8 } },
      scales: {
        x: { grid: { display: false }, border: { color: look.line }, ticks: { ...ticksOf(look), autoSkip: false } },
        y: {
          min: 0,
          max: most || 1,
          afterBuildTicks: axis.afterBuildTicks,
          border: { color: look.line },
          grid: gridOf(look),
          ticks: { ...ticksOf(look), display: false, callback: value => String(value) },
        },
      },
      plugins: entryPlugins(look, entries, entryText),
    },
  })
}
