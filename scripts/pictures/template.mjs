/*
 * A white page layout on a cyan tile, as SVG.
 */
import { cyan, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-template.svg': tile('layout-template', cyan),
}
