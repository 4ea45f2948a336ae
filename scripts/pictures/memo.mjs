/*
 * A white notebook with a pen on an amber tile.
 */
import { amber, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-memo.svg': tile('notebook-pen', amber),
}
