/*
 * A white calendar on a deeper blue than the shared one.
 */
import { tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-schedule.svg': tile('calendar-days', '#2563eb'),
}
