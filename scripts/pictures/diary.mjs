/*
 * A white open book on a violet tile, as SVG.
 */
import { tile, violet } from '../shapes.mjs'

export default {
  'static/tallo/feature-diary.svg': tile('book-open', violet),
}
