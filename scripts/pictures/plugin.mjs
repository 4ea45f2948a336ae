/*
 * One violet puzzle piece, as a scalable tile, a card and a PNG.
 */
import { scene, tile, violet } from '../shapes.mjs'

export default {
  'static/tallo/feature-plugin.svg': tile('puzzle', violet),
  'static/img/empty-plugin.png': scene('puzzle', violet),
  'static/img/default-plugin.png': tile('puzzle', violet),
}
