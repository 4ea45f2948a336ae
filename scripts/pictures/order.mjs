/*
 * Pictures of an order's states. The white icons need a coloured ground behind them. The band is
 * called without colours, so it holds only faint white rings and the page's colour shows through.
 * The line of writeOff has 24 dashes, each 6 units long.
 */
import { band, blue, disc, green, line, red, scene, white } from '../shapes.mjs'

export default {
  'static/order-empty.png': scene('clipboard-list', blue),
  'static/img/shop/order/no_pay.png': line('wallet', white, 32),
  'static/img/shop/order/order_loading.png': line('package', white, 32),
  'static/img/shop/order/order_express.png': line('truck', white, 32),
  'static/img/shop/order/order_success.png': line('circle-check', white, 32),
  'static/img/shop/order/order_close.png': line('circle-x', white, 32),
  'static/img/shop/order/order_bg.png': band(375, 160),
  'static/img/shop/order/order_pay_success.gif': disc('check', green),
  'static/img/shop/order/order_paty_fail.gif': disc('x', red),
  'static/img/shop/writeOff.png': {
    width: 300,
    height: 12,
    body: '<path d="M6 6h288" stroke="#cbd5e1" stroke-width="2" stroke-dasharray="6 6"/>',
  },
}
