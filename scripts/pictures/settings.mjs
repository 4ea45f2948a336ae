/*
 * Tiles for the settings and what belongs to them. The theme and the customization icon are the
 * same violet palette under two names, so change them together.
 */
import { blue, cyan, green, pink, tile, violet } from '../shapes.mjs'

export default {
  'static/tallo/feature-settings.svg': tile('settings', '#64748b'),
  'static/tallo/feature-theme.svg': tile('palette', violet),
  'static/tallo/feature-lock.svg': tile('lock', green),
  'static/tallo/feature-phone.svg': tile('smartphone', blue),
  'static/tallo/feature-help.svg': tile('circle-question-mark', cyan),
  'static/tallo/feature-gift.svg': tile('gift', pink),
  'static/tallo/icon-customization.svg': tile('palette', violet),
}
