/*
 * Draws the emoji of the chat and four pictures for its messages. A face is a yellow circle with
 * strings of SVG from three tables laid over it; a thing is a lucide icon with a pale filling.
 * Both kinds end up in one folder, named by their keys, so a key may stand in one of the two
 * tables only: the later one would win.
 */
import { amber, blue, each, green, icon, lighter, line, orange, pink, portrait, red, soft, violet } from '../shapes.mjs'

// The faces of the chat, made of eyes, mouths and extras.
const stroke = 'fill="none" stroke="#7c4a03" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
/**
 * All parts share the face's box of 32 units, so any eyes go with any mouth. The hearts are icons
 * of 8 units with their middles at x 11 and 21, which scales their stroke of 2 to about 0.67.
 */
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
/**
 * Mouths lie around x 16, below the eyes. The tongue of the laugh comes after the dark shape,
 * since SVG paints later shapes on top.
 */
const mouths = {
  smile: `<path d="M10.5 20q5.5 5 11 0" ${stroke}/>`,
  laugh:
    '<path d="M9.5 18.5h13a6.5 6.5 0 0 1-13 0z" fill="#7c4a03"/><path d="M12.5 23.5a4 3 0 0 1 7 0 6.5 6.5 0 0 1-7 0z" fill="#f87171"/>',
  flat: `<path d="M12 21.5h8" ${stroke}/>`,
  sad: `<path d="M11 23q5-5 10 0" ${stroke}/>`,
  round: '<ellipse cx="16" cy="22" rx="2.8" ry="3.4" fill="#7c4a03"/>',
  kiss: `<path d="M15 19q3.5 1 1 2.5 3.5 1 0 3" ${stroke}/>`,
}
/**
 * The entry none is empty so that a face without an extra adds nothing. The blue of sleep comes
 * from replacing the brown in stroke: change that colour there and here together.
 */
const extras = {
  none: '',
  blush:
    '<g fill="#fb7185" fill-opacity=".55"><circle cx="7.5" cy="19" r="2.6"/><circle cx="24.5" cy="19" r="2.6"/></g>',
  tear: '<path d="M22 17q3 4.5 0 6.5-3-2 0-6.5z" fill="#38bdf8"/>',
  tears: '<path d="M7 16q3 5 0 7-3-2 0-7zM25 16q3 5 0 7-3-2 0-7z" fill="#38bdf8"/>',
  sweat: '<path d="M25 5q3.5 5 0 7-3.5-2 0-7z" fill="#38bdf8"/>',
  sleep: `<path d="M23 3h5l-5 5h5" ${stroke.replace('#7c4a03', blue)}/>`,
}
/**
 * The parts are keys of the three tables. An unknown key raises no error but puts the word
 * undefined into the SVG.
 */
const emoji = (eye, mouth, extra = 'none') => ({
  width: 32,
  height: 32,
  body: `<circle cx="16" cy="16" r="15" fill="#fcd34d"/>${eyes[eye]}${mouths[mouth]}${extras[extra]}`,
})

/**
 * Eyes, mouth and perhaps an extra, spread into the arguments of emoji: joy takes happy, laugh and
 * tears, while smile names two and gets none.
 */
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
/**
 * Icon and colour; the filling goes 65 % of the way to white, so red #ef4444 is filled with
 * #f9bebe.
 */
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

export default {
  'static/img/shop/chat/default.png': portrait('#93b4f5', '#e3ecfd'),
  'static/img/shop/chat/image.png': soft('image', green),
  'static/img/shop/chat/goods.png': soft('shopping-bag', orange),
  'static/img/shop/chat/order.png': soft('receipt-text', blue),
  ...each(faces, (key, parts) => [[`static/img/chat/emoji/${key}.svg`, emoji(...parts)]]),
  ...each(things, (key, [name, color]) => [
    [`static/img/chat/emoji/${key}.svg`, line(name, color, 32, { fill: lighter(color, 0.65) })],
  ]),
}
