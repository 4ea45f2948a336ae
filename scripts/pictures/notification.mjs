/*
 * A white bell on a red tile, kept as SVG.
 */
import { red, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-notification.svg': tile('bell', red),
}
