/*
 * A white light bulb on an amber tile, as SVG.
 */
import { amber, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-insights.svg': tile('lightbulb', amber),
}
