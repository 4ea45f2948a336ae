/*
 * Draws what the shop's lists and product pages need: cards for empty lists, sort arrows, a coin,
 * and the bands and buttons of its offers. Two shapes are made here, the arrows and the coin; the
 * others come from shapes.mjs. Names ending in .svg stay text without a pixel size of their own,
 * while the rest are painted at two or three times their width.
 */
import {
  amber,
  band,
  blue,
  face,
  grey,
  icon,
  indigo,
  lighter,
  line,
  orange,
  red,
  scene,
  tile,
  white,
} from '../shapes.mjs'

/** The state of a sort order: the arrow that counts is coloured. */
const sorting = (up, down) => ({
  width: 16,
  height: 16,
  body: `<path d="M8 2l4 5H4z" fill="${up}" stroke="${up}" stroke-linejoin="round"/><path d="M8 14l4-5H4z" fill="${down}" stroke="${down}" stroke-linejoin="round"/>`,
})

/** A point of the shop, as a coin. */
const coin = {
  width: 32,
  height: 32,
  body: `<circle cx="16" cy="16" r="15" fill="${amber}"/><circle cx="16" cy="16" r="11.5" fill="${lighter(amber, 0.4)}"/>${icon('star', 16, 15.6, 13, orange, { fill: orange })}`,
}

/**
 * The sort pictures differ in colours alone: in sort1 the lower arrow is blue, in sort3 the upper
 * one, in sort2 neither. The groupon tag is a bare white icon, so it shows up only on a coloured
 * ground. The disabled button passes one colour twice, which makes its gradient flat.
 */
export default {
  'static/empty/empty-first-time.svg': scene('shopping-bag', blue),
  'static/empty/empty-filtered.svg': scene('search-x', indigo),
  'static/collect-empty.png': scene('star', amber),
  'static/comment-empty.png': scene('message-square-text', blue),
  'static/goods-empty.png': scene('package', blue),
  'static/soldout-empty.png': scene('package-x', grey),
  'static/img/shop/search.png': line('search', grey),
  'static/img/shop/sort1.png': sorting('#cbd5e1', blue),
  'static/img/shop/sort2.png': sorting('#cbd5e1', '#cbd5e1'),
  'static/img/shop/sort3.png': sorting(blue, '#cbd5e1'),
  'static/img/shop/goods/seckill-icon.png': tile('zap', red),
  'static/img/shop/goods/groupon-icon.png': tile('users-round', orange),
  'static/img/shop/goods/groupon-tag.png': line('users-round', white),
  'static/img/shop/goods/score1.svg': coin,
  'static/img/shop/goods/seckill-bg.png': band(375, 100, '#f43f5e', '#f97316'),
  'static/img/shop/goods/groupon-bg.png': band(375, 100, '#f97316', '#fbb040'),
  'static/img/shop/goods/score-bg.png': band(375, 100, '#f59e0b', '#fcd34d'),
  'static/img/shop/goods/seckill-header.png': band(375, 240, '#e11d48', '#f97316'),
  'static/img/shop/goods/groupon-header.png': band(375, 240, '#fe832a', '#fbb040'),
  'static/img/shop/goods/seckill-tip-bg.png': band(375, 44, '#ffe4e6', '#ffedd5'),
  'static/img/shop/goods/groupon-tip-bg.png': band(375, 44, '#ffedd5', '#fef3c7'),
  'static/img/shop/goods/dis.png': band(375, 56, '#e11d48', '#f97316'),
  'static/img/shop/goods/seckill-btn.png': face('#f43f5e', '#f97316'),
  'static/img/shop/goods/groupon-btn.png': face('#f97316', '#fbb040'),
  'static/img/shop/goods/activity-btn-disabled.png': face('#cbd5e1', '#cbd5e1'),
  'static/img/shop/priceTag.png': tile('badge-percent', red),
}
