import type { ChartConfiguration } from 'chart.js'

/** What a drawing takes from the place where it stands: a canvas knows neither the theme nor the phone's text size. */
export interface Look {
  text: string
  line: string
  ground: string
  font: { family: string; size: number }
}
/** How to draw a chart's records there. */
export type Drawing = (look: Look) => ChartConfiguration

export function lookOf(element: Element): Look {
  const { color, outlineColor, backgroundColor, fontFamily, fontSize } = getComputedStyle(element)
  return {
    text: color,
    line: outlineColor,
    ground: backgroundColor,
    font: { family: fontFamily, size: Number.parseFloat(fontSize) },
  }
}
