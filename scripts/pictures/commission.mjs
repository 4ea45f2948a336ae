/*
 * Backgrounds, tiles and medals for the commission pages. Bands are drawn at twice their size, 690
 * pixels for 345, and tiles at three times. A band's last argument rounds its corners, and the
 * rings are clipped to them too.
 */
import { amber, band, blue, green, grey, lighter, mix, orange, pink, red, scene, tile, violet } from '../shapes.mjs'

/** Drawn, not written: letters look different on each machine. */
const digits = {
  1: 'M14 17.4l2.4-1.8v8.8',
  2: 'M13.2 17.9a2.8 2.8 0 1 1 4.9 1.9l-4.9 4.6h5.8',
  3: 'M13.3 15.8h5.3l-3 3.3a2.7 2.7 0 1 1-2.5 3.9',
}
/**
 * The ribbon comes first so that the disc covers its lower ends. The place must be a key of
 * digits, 1 to 3. The digit is the medal's colour taken 45 % towards black: #f5b82e gives #876519.
 */
const medal = (place, color) => ({
  width: 32,
  height: 32,
  body: `<path d="M9 2h6l3 9-5 2zM23 2h-6l-3 9 5 2z" fill="${blue}"/><circle cx="16" cy="20" r="10.5" fill="${color}"/><circle cx="16" cy="20" r="8" fill="${lighter(color, 0.35)}"/><path d="${digits[place]}" fill="none" stroke="${mix(color, '#000000', 0.45)}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>`,
})

export default {
  'static/img/shop/commission/background.png': band(345, 140, '#c98a2b', '#e8b765', 18),
  'static/img/shop/commission/title1.png': band(345, 44, '#fdf0d5', '#f9dfae', 12),
  'static/img/shop/commission/title2.png': band(345, 44, '#fdf0d5', '#f9dfae', 12),
  'static/img/shop/commission/forbidden.png': scene('lock-keyhole', grey),
  'static/img/shop/commission/commission_icon1.png': tile('users-round', blue),
  'static/img/shop/commission/commission_icon2.png': tile('coins', amber),
  'static/img/shop/commission/commission_icon3.png': tile('receipt-text', green),
  'static/img/shop/commission/commission_icon4.png': tile('shopping-bag', orange),
  'static/img/shop/commission/commission_icon7.png': tile('image-plus', pink),
  'static/img/shop/commission/commission_icon8.png': tile('trophy', violet),
  'static/img/shop/commission/commission_icon9.png': tile('chart-no-axes-column-increasing', red),
  'static/images/medal01.png': medal(1, '#f5b82e'),
  'static/images/medal02.png': medal(2, '#a9b6c8'),
  'static/images/medal03.png': medal(3, '#d08a4e'),
}
