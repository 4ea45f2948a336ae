/*
 * A white target on an orange tile, kept as SVG.
 */
import { orange, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-goal.svg': tile('target', orange),
}
