import type { ScatterPoint } from '#core/chart-scatter'

/** '1,30 6,95!': pairs of x and y; "!" marks one that stands out, "?" one that is odd. */
export const pointsOf = (pairs: string, name?: (index: number) => string): ScatterPoint[] =>
  pairs.split(' ').map((pair, i) => {
    const [x = 0, y = 0] = pair.split(',').map(Number.parseFloat)
    return { x, y, label: name?.(i) ?? '', highlight: pair.endsWith('!'), anomaly: pair.endsWith('?') }
  })
