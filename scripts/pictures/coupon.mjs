/*
 * One empty-list card and one bare icon, 144 pixels wide.
 */
import { line, orange, scene } from '../shapes.mjs'

export default {
  'static/coupon-empty.png': scene('ticket', orange),
  'static/img/shop/app/coupon_icon.png': line('ticket-percent', orange, 48),
}
