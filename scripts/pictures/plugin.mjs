import { scene, tile, violet } from '../shapes.mjs'

export default {
  'static/img/empty-plugin.png': scene('puzzle', violet),
  'static/img/default-plugin.png': tile('puzzle', violet),
}
