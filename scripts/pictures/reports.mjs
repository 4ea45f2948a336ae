/*
 * A white chart on a page, on an indigo tile.
 */
import { indigo, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-reports.svg': tile('file-chart-column', indigo),
}
