/*
 * White figures of users on a cyan tile, as SVG.
 */
import { cyan, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-team.svg': tile('users', cyan),
}
