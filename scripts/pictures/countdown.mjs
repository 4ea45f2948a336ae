/*
 * A white calendar with a heart on a red tile.
 */
import { red, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-countdown.svg': tile('calendar-heart', red),
}
