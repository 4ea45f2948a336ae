/*
 * A sprout on a green of its own, not the shared one.
 */
import { tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-habit.svg': tile('sprout', '#22a06b'),
}
