// Draws every picture that comes with the app, in one style, from the icons of lucide-static and a few shapes.
// To add or change one, edit the table at the end and run `node scripts/pictures.mjs`. It makes app/public/static and
// app/public/icons anew, so nothing else may live there; the outcome is committed.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import process from 'node:process'
import zlib from 'node:zlib'
import { chromium } from 'playwright-core'
import { findChromium } from './chromium.mjs'

const root = join(import.meta.dirname, '..')
const out = join(root, 'app/public')
const lucide = join(root, 'node_modules/lucide-static')

const blue = '#3b82f6'
const indigo = '#6366f1'
const violet = '#8b5cf6'
const pink = '#ec4899'
const red = '#ef4444'
const orange = '#f97316'
const amber = '#f59e0b'
const green = '#10b981'
const cyan = '#06b6d4'
const ink = '#334155'
const grey = '#94a3b8'
const white = '#ffffff'

// ---- shapes. A picture is { width, height, body }, its body in SVG.

/** An icon of `size`, its middle at x, y. */
function icon(name, x, y, size, color, { stroke = 2, fill = 'none' } = {}) {
  const lines = readFileSync(join(lucide, `icons/${name}.svg`), 'utf8')
    .replace(/<!--.*?-->\s*<svg[^>]*>|<\/svg>/gs, '')
    .replace(/\s+/g, ' ')
    .replace(/ ?(\/?>) ?/g, '$1')
  const at = `translate(${x - size / 2} ${y - size / 2}) scale(${size / 24})`
  return `<g transform="${at}" fill="${fill}" stroke="${color}" stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round">${lines}</g>`
}

/** Two colours from corner to corner, or from left to right; `id` is the gradient's name within its picture. */
const gradient = (id, from, to, isFlat = false) =>
  `<linearGradient id="${id}" x2="1" y2="${isFlat ? 0 : 1}"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`
const mix = (color, other, part) =>
  `#${[1, 3, 5]
    .map(i => [color, other].map(text => Number.parseInt(text.slice(i, i + 2), 16)))
    .map(([a, b]) =>
      Math.round(a + (b - a) * part)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
const lighter = (color, part = 0.2) => mix(color, white, part)

/** A white icon on a coloured tile: what stands for a feature. */
const tile = (name, color, { width = 48, radius = 0.3 } = {}) => ({
  width,
  height: width,
  body: `${gradient('a', lighter(color), color)}<rect width="${width}" height="${width}" rx="${width * radius}" fill="url(#a)"/>${icon(name, width / 2, width / 2, width * 0.54, white)}`,
})
const disc = (name, color) => tile(name, color, { radius: 0.5 })

/** A coloured icon on a pale tile: what stands for a choice. */
const soft = (name, color) => ({
  width: 48,
  height: 48,
  body: `<rect width="48" height="48" rx="14" fill="${lighter(color, 0.88)}"/>${icon(name, 24, 24, 24, color)}`,
})

/** The bare icon. */
const line = (name, color, width = 24, options = {}) => ({
  width,
  height: width,
  body: icon(name, width / 2, width / 2, width, color, options),
})

/** A card on a pale cloud: what an empty list shows. */
const scene = (name, color) => ({
  width: 200,
  height: 150,
  body: `<ellipse cx="100" cy="132" rx="62" ry="7" fill="${lighter(color, 0.82)}"/>
<path d="M38 96a30 30 0 0 1 12-58 42 42 0 0 1 78-6 32 32 0 0 1 38 28 24 24 0 0 1-8 46H60a26 26 0 0 1-22-10z" fill="${lighter(color, 0.9)}"/>
<rect x="62" y="52" width="76" height="76" rx="20" fill="${lighter(color, 0.62)}" transform="rotate(-8 100 90)"/>
<rect x="62" y="50" width="76" height="76" rx="20" fill="${white}" stroke="${lighter(color, 0.7)}" stroke-width="1.5"/>
${icon(name, 100, 88, 38, color, { stroke: 1.6 })}
<circle cx="156" cy="34" r="5" fill="${lighter(color, 0.55)}"/><circle cx="44" cy="28" r="3.5" fill="${lighter(color, 0.6)}"/><path d="M170 84v10M165 89h10" stroke="${lighter(color, 0.45)}" stroke-width="2.5" stroke-linecap="round"/>`,
})

const portrait = (color, back) => ({
  width: 64,
  height: 64,
  body: `<rect width="64" height="64" fill="${back}"/><circle cx="32" cy="25" r="11" fill="${color}"/><path d="M10 64c0-15 10-23 22-23s22 8 22 23z" fill="${color}"/>`,
})

/** A coloured band with pale rings: what lies under a heading. Without colours only the rings, for bands that a page colours. */
const band = (width, height, from, to = from, radius = 0) => ({
  width,
  height,
  scale: 2,
  body: `${from ? gradient('a', from, to) : ''}<clipPath id="b"><rect width="${width}" height="${height}" rx="${radius}"/></clipPath><g clip-path="url(#b)">
${from ? `<rect width="${width}" height="${height}" fill="url(#a)"/>` : ''}<g fill="${white}" fill-opacity=".1"><circle cx="${width * 0.92}" cy="${height * 0.1}" r="${height * 0.55}"/><circle cx="${width * 0.78}" cy="${height * 1.05}" r="${height * 0.42}"/><circle cx="${width * 0.04}" cy="${height * 0.95}" r="${height * 0.3}"/></g></g>`,
})

/** A button's face; its caption is the page's. */
const face = (from, to, width = 120, height = 40) => ({
  width,
  height,
  scale: 2,
  body: `${gradient('a', from, to, true)}<rect width="${width}" height="${height}" rx="${height / 2}" fill="url(#a)"/>`,
})

/** The state of a sort order: the arrow that counts is coloured. */
const sorting = (up, down) => ({
  width: 16,
  height: 16,
  body: `<path d="M8 2l4 5H4z" fill="${up}" stroke="${up}" stroke-linejoin="round"/><path d="M8 14l4-5H4z" fill="${down}" stroke="${down}" stroke-linejoin="round"/>`,
})

const medal = (place, color) => ({
  width: 32,
  height: 32,
  body: `<path d="M9 2h6l3 9-5 2zM23 2h-6l-3 9 5 2z" fill="${blue}"/><circle cx="16" cy="20" r="10.5" fill="${color}"/><circle cx="16" cy="20" r="8" fill="${lighter(color, 0.35)}"/><text x="16" y="24.2" font-family="sans-serif" font-size="12" font-weight="700" text-anchor="middle" fill="${mix(color, '#000000', 0.45)}">${place}</text>`,
})

/** A point of the shop, as a coin. */
const coin = {
  width: 32,
  height: 32,
  body: `<circle cx="16" cy="16" r="15" fill="${amber}"/><circle cx="16" cy="16" r="11.5" fill="${lighter(amber, 0.4)}"/>${icon('star', 16, 15.6, 13, orange, { fill: orange })}`,
}

// ---- the faces of the chat, made of eyes, mouths and extras

const stroke = 'fill="none" stroke="#7c4a03" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
const eyes = {
  open: '<circle cx="11.5" cy="14" r="1.9" fill="#7c4a03"/><circle cx="20.5" cy="14" r="1.9" fill="#7c4a03"/>',
  happy: `<path d="M9 14.5q2.5-3.5 5 0M18 14.5q2.5-3.5 5 0" ${stroke}/>`,
  closed: `<path d="M9 14q2.5 2.5 5 0M18 14q2.5 2.5 5 0" ${stroke}/>`,
  wink: `<circle cx="11.5" cy="14" r="1.9" fill="#7c4a03"/><path d="M18 14.5q2.5-3.5 5 0" ${stroke}/>`,
  squeezed: `<path d="M9 11.5l4 2.5-4 2.5M23 11.5L19 14l4 2.5" ${stroke}/>`,
  angry: `<path d="M8.5 10.5l5 2.5M23.5 10.5l-5 2.5" ${stroke}/><circle cx="12" cy="15.5" r="1.7" fill="#7c4a03"/><circle cx="20" cy="15.5" r="1.7" fill="#7c4a03"/>`,
  hearts: [11, 21].map(x => icon('heart', x, 13.5, 8, red, { fill: red })).join(''),
  glasses:
    '<path d="M5 11h22l-1 5a3 3 0 0 1-3 2h-2a3 3 0 0 1-3-3l-1-2h-2l-1 2a3 3 0 0 1-3 3H9a3 3 0 0 1-3-2z" fill="#1e293b"/>',
}
const mouths = {
  smile: `<path d="M10.5 20q5.5 5 11 0" ${stroke}/>`,
  laugh:
    '<path d="M9.5 18.5h13a6.5 6.5 0 0 1-13 0z" fill="#7c4a03"/><path d="M12.5 23.5a4 3 0 0 1 7 0 6.5 6.5 0 0 1-7 0z" fill="#f87171"/>',
  flat: `<path d="M12 21.5h8" ${stroke}/>`,
  sad: `<path d="M11 23q5-5 10 0" ${stroke}/>`,
  round: '<ellipse cx="16" cy="22" rx="2.8" ry="3.4" fill="#7c4a03"/>',
  kiss: `<path d="M15 19q3.5 1 1 2.5 3.5 1 0 3" ${stroke}/>`,
}
const extras = {
  none: '',
  blush:
    '<g fill="#fb7185" fill-opacity=".55"><circle cx="7.5" cy="19" r="2.6"/><circle cx="24.5" cy="19" r="2.6"/></g>',
  tear: '<path d="M22 17q3 4.5 0 6.5-3-2 0-6.5z" fill="#38bdf8"/>',
  tears: '<path d="M7 16q3 5 0 7-3-2 0-7zM25 16q3 5 0 7-3-2 0-7z" fill="#38bdf8"/>',
  sweat: '<path d="M25 5q3.5 5 0 7-3.5-2 0-7z" fill="#38bdf8"/>',
  sleep: `<path d="M23 3h5l-5 5h5" ${stroke.replace('#7c4a03', blue)}/>`,
}
const emoji = (eye, mouth, extra = 'none') => ({
  width: 32,
  height: 32,
  body: `<circle cx="16" cy="16" r="15" fill="#fcd34d"/>${eyes[eye]}${mouths[mouth]}${extras[extra]}`,
})

// ---- the app's own sign: a clear sun over calm water, its ripples the lines of a page

const sign = `<path d="M170 262a86 86 0 0 1 172 0z" fill="${white}"/><g stroke="${white}" stroke-width="30" stroke-linecap="round"><path d="M127 306h258"/><path d="M167 360h178" opacity=".78"/><path d="M211 414h90" opacity=".5"/></g>`
const app = (radius = 0, width = 512) => ({
  width: 512,
  height: 512,
  scale: width / 512,
  body: `${gradient('a', blue, indigo)}<rect width="512" height="512" rx="${radius}" fill="url(#a)"/><g transform="translate(0 -38)">${sign}</g>`,
})

// ---- the table

const features = {
  todo: ['list-checks', blue],
  memo: ['notebook-pen', amber],
  countdown: ['calendar-heart', red],
  goal: ['target', orange],
  schedule: ['calendar-days', '#2563eb'],
  account: ['wallet', green],
  period: ['moon-star', pink],
  diary: ['book-open', violet],
  habit: ['sprout', '#22a06b'],
  settings: ['settings', '#64748b'],
  stats: ['chart-column', cyan],
  feedback: ['message-square-text', '#0ea5e9'],
  about: ['info', indigo],
  member: ['crown', '#d99a1c'],
}
const tabs = {
  home: 'house',
  todo: 'list-checks',
  schedule: 'calendar-days',
  records: 'layout-grid',
  growth: 'target',
  user: 'user',
}
const faces = {
  smile: ['open', 'smile'],
  laugh: ['happy', 'laugh'],
  grin: ['open', 'laugh'],
  joy: ['happy', 'laugh', 'tears'],
  wink: ['wink', 'smile'],
  shy: ['happy', 'smile', 'blush'],
  love: ['hearts', 'smile'],
  kiss: ['wink', 'kiss', 'blush'],
  cool: ['glasses', 'smile'],
  giggle: ['squeezed', 'laugh'],
  calm: ['closed', 'smile'],
  silent: ['open', 'flat'],
  surprised: ['open', 'round'],
  sweat: ['open', 'flat', 'sweat'],
  sad: ['open', 'sad'],
  tear: ['open', 'sad', 'tear'],
  cry: ['squeezed', 'round', 'tears'],
  angry: ['angry', 'sad'],
  sleepy: ['closed', 'round', 'sleep'],
}
const things = {
  heart: ['heart', red],
  thumb: ['thumbs-up', amber],
  gift: ['gift', pink],
  flower: ['flower-2', pink],
  cake: ['cake', orange],
  coffee: ['coffee', '#a16207'],
  party: ['party-popper', violet],
  rocket: ['rocket', blue],
}
const each = (table, draw) => Object.fromEntries(Object.entries(table).flatMap(([key, value]) => draw(key, value)))

const pictures = {
  'icons/app.svg': app(116),
  'icons/app-180.png': app(0, 180),
  'icons/app-192.png': app(0, 192),
  'icons/app-512.png': app(0, 512),
  'icons/app-1024.png': app(0, 1024),

  ...each(features, (key, [name, color]) => [[`static/tallo/feature-${key}.svg`, tile(name, color)]]),
  ...each(tabs, (key, name) => [
    [`static/tallo/tab-${key}.svg`, line(name, '#94a3b8')],
    [`static/tallo/tab-${key}-active.svg`, line(name, '#1d4ed8', 24, { fill: '#dbeafe' })],
  ]),
  'static/tallo/icon-customization.svg': tile('palette', violet),
  'static/tallo/auth/icon-sms.svg': soft('message-square-more', blue),
  'static/tallo/auth/icon-lock.svg': soft('lock-keyhole', violet),
  'static/tallo/auth/icon-user-add.svg': soft('user-plus', green),

  'static/empty/empty-first-time.svg': scene('shopping-bag', blue),
  'static/empty/empty-filtered.svg': scene('search-x', indigo),
  'static/empty/unbuilt.svg': scene('sprout', blue),
  'static/data-empty.png': scene('inbox', blue),
  'static/cart-empty.png': scene('shopping-cart', blue),
  'static/collect-empty.png': scene('star', amber),
  'static/comment-empty.png': scene('message-square-text', blue),
  'static/coupon-empty.png': scene('ticket', orange),
  'static/goods-empty.png': scene('package', blue),
  'static/internet-empty.png': scene('wifi-off', grey),
  'static/order-empty.png': scene('clipboard-list', blue),
  'static/soldout-empty.png': scene('package-x', grey),
  'static/img/empty-plugin.png': scene('puzzle', violet),

  'static/img/default-avatar.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/default_avatar.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/chat/default.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/avatar/unknown.png': {
    width: 64,
    height: 64,
    body: `<circle cx="32" cy="32" r="30" fill="#f5f7fb" stroke="#b6c2d4" stroke-width="2" stroke-dasharray="5 5"/>${icon('plus', 32, 32, 26, grey)}`,
  },
  'static/img/shop/avatar/notice.png': disc('megaphone', orange),
  'static/img/default-plugin.png': tile('puzzle', violet),
  'static/imgs/todo-icon.png': tile('list-checks', blue),

  'static/img/shop/chat/image.png': soft('image', green),
  'static/img/shop/chat/goods.png': soft('shopping-bag', orange),
  'static/img/shop/chat/order.png': soft('receipt-text', blue),
  ...each(faces, (key, parts) => [[`static/img/chat/emoji/${key}.svg`, emoji(...parts)]]),
  ...each(things, (key, [name, color]) => [
    [`static/img/chat/emoji/${key}.svg`, line(name, color, 32, { fill: lighter(color, 0.65) })],
  ]),

  'static/img/shop/share/share_wx.png': disc('message-circle', '#22b35e'),
  'static/img/shop/share/share_poster.png': disc('image', orange),
  'static/img/shop/share/share_link.png': disc('link', blue),
  'static/img/shop/tools/home.png': line('house', blue),
  'static/img/shop/tools/search.png': line('search', cyan),
  'static/img/shop/tools/user.png': line('user', indigo),
  'static/img/shop/tools/cart.png': line('shopping-cart', orange),
  'static/img/shop/tools/browse.png': line('footprints', green),
  'static/img/shop/tools/collect.png': line('star', amber),
  'static/img/shop/tools/service.png': line('headphones', pink),
  'static/img/shop/search.png': line('search', grey),
  'static/img/shop/sort1.png': sorting('#cbd5e1', blue),
  'static/img/shop/sort2.png': sorting('#cbd5e1', '#cbd5e1'),
  'static/img/shop/sort3.png': sorting(blue, '#cbd5e1'),

  'static/img/shop/platform/wechat.png': tile('message-circle', '#22b35e'),
  'static/img/shop/platform/apple.png': tile('smartphone', ink),
  'static/img/shop/pay/wechat.png': tile('message-circle', '#22b35e'),
  'static/img/shop/pay/wechat_api.png': tile('hand-coins', '#22b35e'),
  'static/img/shop/pay/alipay.png': tile('scan-line', '#1677ff'),
  'static/img/shop/pay/alipay_api.png': tile('hand-coins', '#1677ff'),
  'static/img/shop/pay/apple.png': tile('smartphone-nfc', ink),
  'static/img/shop/pay/wallet.png': tile('wallet', orange),
  'static/img/shop/pay/bank.png': tile('landmark', indigo),
  'static/img/shop/pay/cod_disabled.png': tile('ban', '#b6c2d4'),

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

  'static/img/shop/user/withdraw_bg.png': band(375, 240),
  'static/img/shop/user/wallet_card_bg.png': band(345, 160, blue, indigo, 18),
  'static/img/shop/app/coupon_icon.png': line('ticket-percent', orange, 48),
  'static/img/shop/app/sign.png': band(280, 140, '#fff7ed', '#ffedd5'),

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

// ---- drawing

const svg = ({ width, height, body }) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body.replace(/>\s+</g, '><')}</svg>`

/** The pixels of a picture, drawn by the browser: four bytes each. */
const paint = (page, picture, scale) =>
  page.evaluate(
    async ([source, width, height]) => {
      const image = new Image(width, height)
      image.src = `data:image/svg+xml,${encodeURIComponent(source)}`
      await image.decode()
      const canvas = new OffscreenCanvas(width, height).getContext('2d')
      canvas.drawImage(image, 0, 0, width, height)
      return [...new Uint32Array(canvas.getImageData(0, 0, width, height).data.buffer)]
    },
    [svg(picture), picture.width * scale, picture.height * scale],
  )

/** A PNG with a palette: a fifth of what browsers write. Colours are rounded until 256 are enough. */
function png(pixels, width) {
  const round = step => color => {
    if (color >>> 24 === 0) return 0
    const channel = shift => Math.min(255, Math.round(((color >>> shift) & 255) / step) * step) << shift
    return (channel(0) | channel(8) | channel(16) | channel(24)) >>> 0
  }
  let colors
  let palette
  for (let step = 1; !palette || palette.length > 256; step++) {
    colors = pixels.map(round(step))
    palette = [...new Set(colors)].sort((a, b) => (a >>> 24) - (b >>> 24) || a - b)
  }
  const places = new Map(palette.map((color, i) => [color, i]))
  const rows = []
  for (let i = 0; i < colors.length; i += width) rows.push(0, ...colors.slice(i, i + width).map(c => places.get(c)))

  const chunk = (type, data) => {
    const body = Buffer.concat([Buffer.from(type), Buffer.from(data)])
    const frame = Buffer.alloc(body.length + 8)
    frame.writeUInt32BE(data.length)
    body.copy(frame, 4)
    frame.writeUInt32BE(zlib.crc32(body), body.length + 4)
    return frame
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(pixels.length / width, 4)
  header.set([8, 3], 8) // 8 bits a pixel, each the number of a colour
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk(
      'PLTE',
      palette.flatMap(color => [color & 255, (color >>> 8) & 255, (color >>> 16) & 255]),
    ),
    chunk(
      'tRNS',
      palette.map(color => color >>> 24),
    ),
    chunk('IDAT', zlib.deflateSync(Buffer.from(rows), { level: 9, memLevel: 9 })),
    chunk('IEND', []),
  ])
}

for (const folder of ['static', 'icons']) rmSync(join(out, folder), { recursive: true, force: true })
const executablePath = await findChromium()
const browser = await chromium.launch(executablePath ? { executablePath } : {})
const page = await browser.newPage()
let bytes = 0
for (const [name, picture] of Object.entries(pictures)) {
  const { width, scale = 3 } = picture
  const content = name.endsWith('.svg') ? svg(picture) : png(await paint(page, picture, scale), width * scale)
  const path = join(out, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  bytes += content.length
}
await browser.close()
writeFileSync(join(out, 'static/LICENSE-icons.txt'), readFileSync(join(lucide, 'LICENSE')))
process.stdout.write(`${Object.keys(pictures).length} pictures, ${Math.round(bytes / 1024)} KB\n`)
