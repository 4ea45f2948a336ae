/*
 * A white moon with a star on a pink tile.
 */
import { pink, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-period.svg': tile('moon-star', pink),
}
