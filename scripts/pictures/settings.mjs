import { tile, violet } from '../shapes.mjs'

export default {
  'static/tallo/feature-settings.svg': tile('settings', '#64748b'),
  'static/tallo/icon-customization.svg': tile('palette', violet),
}
