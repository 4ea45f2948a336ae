/*
 * Pale tiles with coloured icons as SVG, and full-coloured tiles as PNG, which the default scale
 * of 3 makes 144 pixels wide.
 */
import { blue, green, ink, soft, tile, violet } from '../shapes.mjs'

export default {
  'static/tallo/auth/icon-sms.svg': soft('message-square-more', blue),
  'static/tallo/auth/icon-lock.svg': soft('lock-keyhole', violet),
  'static/tallo/auth/icon-user-add.svg': soft('user-plus', green),
  'static/img/shop/platform/wechat.png': tile('message-circle', '#22b35e'),
  'static/img/shop/platform/apple.png': tile('smartphone', ink),
}
