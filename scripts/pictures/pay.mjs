/*
 * Tiles for the ways to pay, and two backgrounds. The one for withdrawals has no colours and lets
 * the page's own show between its rings; the wallet's card brings its gradient and corners of 18.
 */
import { band, blue, indigo, ink, orange, tile } from '../shapes.mjs'

export default {
  'static/img/shop/pay/wechat.png': tile('message-circle', '#22b35e'),
  'static/img/shop/pay/wechat_api.png': tile('hand-coins', '#22b35e'),
  'static/img/shop/pay/alipay.png': tile('scan-line', '#1677ff'),
  'static/img/shop/pay/alipay_api.png': tile('hand-coins', '#1677ff'),
  'static/img/shop/pay/apple.png': tile('smartphone-nfc', ink),
  'static/img/shop/pay/wallet.png': tile('wallet', orange),
  'static/img/shop/pay/bank.png': tile('landmark', indigo),
  'static/img/shop/pay/cod_disabled.png': tile('ban', '#b6c2d4'),
  'static/img/shop/user/withdraw_bg.png': band(375, 240),
  'static/img/shop/user/wallet_card_bg.png': band(345, 160, blue, indigo, 18),
}
