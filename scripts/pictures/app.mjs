/*
 * Maps file names under app/public to pictures: the app's icon, empty lists, avatars, the shop's
 * tools and the tabs. The drawing script writes SVG text for names ending in .svg and PNG pixels
 * for the rest. The shapes read their icons while this module loads, so a name that lucide-static
 * lacks stops the run before the old pictures are removed.
 */
import {
  amber,
  band,
  blue,
  cyan,
  disc,
  each,
  gradient,
  green,
  grey,
  icon,
  indigo,
  line,
  orange,
  pink,
  portrait,
  scene,
  tile,
  white,
} from '../shapes.mjs'

/** The app's own sign: a clear sun over calm water, its ripples the lines of a page. */
const sign = `<path d="M170 262a86 86 0 0 1 172 0z" fill="${white}"/><g stroke="${white}" stroke-width="30" stroke-linecap="round"><path d="M127 306h258"/><path d="M167 360h178" opacity=".78"/><path d="M211 414h90" opacity=".5"/></g>`
/**
 * The drawing stays 512 units wide and only the scale changes: 180 / 512 times 512 gives 180
 * pixels. The sign reaches from y 176 to 429, so it is moved up by 38 to sit near the middle.
 */
const app = (radius = 0, width = 512) => ({
  width: 512,
  height: 512,
  scale: width / 512,
  body: `${gradient('a', blue, indigo)}<rect width="512" height="512" rx="${radius}" fill="url(#a)"/><g transform="translate(0 -38)">${sign}</g>`,
})

/**
 * The key goes into the file name, the value is the icon's name in lucide-static. Each entry gives
 * two files, tab-home.svg and tab-home-active.svg for the first.
 */
const tabs = {
  home: 'house',
  todo: 'list-checks',
  schedule: 'calendar-days',
  records: 'layout-grid',
  growth: 'target',
  user: 'user',
}

export default {
  'icons/app.svg': app(116),
  'icons/app-180.png': app(0, 180),
  'icons/app-192.png': app(0, 192),
  'icons/app-512.png': app(0, 512),
  'icons/app-1024.png': app(0, 1024),
  'static/data-empty.png': scene('inbox', blue),
  'static/internet-empty.png': scene('wifi-off', grey),
  'static/img/default-avatar.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/default_avatar.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/avatar/unknown.png': {
    width: 64,
    height: 64,
    body: `<circle cx="32" cy="32" r="30" fill="#f5f7fb" stroke="#b6c2d4" stroke-width="2" stroke-dasharray="5 5"/>${icon('plus', 32, 32, 26, grey)}`,
  },
  'static/img/shop/avatar/notice.png': disc('megaphone', orange),
  'static/img/shop/tools/home.png': line('house', blue),
  'static/img/shop/tools/search.png': line('search', cyan),
  'static/img/shop/tools/user.png': line('user', indigo),
  'static/img/shop/tools/cart.png': line('shopping-cart', orange),
  'static/img/shop/tools/browse.png': line('footprints', green),
  'static/img/shop/tools/collect.png': line('star', amber),
  'static/img/shop/tools/service.png': line('headphones', pink),
  'static/img/shop/tools/share.png': line('share-2', blue),
  'static/img/shop/app/sign.png': band(280, 140, '#fff7ed', '#ffedd5'),
  'static/tallo/feature-stats.svg': tile('chart-column', cyan),
  'static/tallo/feature-feedback.svg': tile('message-square-text', '#0ea5e9'),
  'static/tallo/feature-about.svg': tile('info', indigo),
  'static/tallo/feature-member.svg': tile('crown', '#d99a1c'),
  ...each(tabs, (key, name) => [
    [`static/tallo/tab-${key}.svg`, line(name, '#94a3b8')],
    [`static/tallo/tab-${key}-active.svg`, line(name, '#1d4ed8', 24, { fill: '#dbeafe' })],
  ]),
}
