/*
 * A white notebook with tabs on an indigo tile.
 */
import { indigo, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-workspace.svg': tile('notebook-tabs', indigo),
}
