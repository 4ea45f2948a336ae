/*
 * Round signs for sharing: a disc is a tile whose corner radius is half its width.
 */
import { blue, disc, orange } from '../shapes.mjs'

export default {
  'static/img/shop/share/share_wx.png': disc('message-circle', '#22b35e'),
  'static/img/shop/share/share_poster.png': disc('image', orange),
  'static/img/shop/share/share_link.png': disc('link', blue),
}
