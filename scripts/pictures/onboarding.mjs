/*
 * A white flag on a green tile, kept as SVG.
 */
import { green, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-guide.svg': tile('flag', green),
}
