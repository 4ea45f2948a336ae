/*
 * A white wallet on a green tile, kept as SVG text.
 */
import { green, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-account.svg': tile('wallet', green),
}
