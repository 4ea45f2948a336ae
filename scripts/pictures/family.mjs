/*
 * A white house with a heart on an orange tile.
 */
import { orange, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-family.svg': tile('house-heart', orange),
}
