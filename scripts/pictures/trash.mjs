/*
 * A white bin on a grey tile, kept as SVG.
 */
import { grey, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-trash.svg': tile('trash-2', grey),
}
