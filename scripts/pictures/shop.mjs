/*
 * Draws the shop's own tile and two pictures for each article in the table: the icon on a pale
 * ground, and a larger white one, tilted, on the full colour.
 */
import {
  amber,
  blue,
  cyan,
  each,
  gradient,
  green,
  icon,
  indigo,
  lighter,
  orange,
  pink,
  red,
  tile,
  violet,
  white,
} from '../shapes.mjs'

// What the shop sells first comes from the server: no phone loads these that doesn't shop.
const goods = {
  coffee: orange,
  'cup-soda': cyan,
  'lamp-desk': amber,
  'lamp-floor': indigo,
  'shelving-unit': blue,
  notebook: blue,
  'book-open': indigo,
  'pen-tool': violet,
  pencil: amber,
  'calendar-days': red,
  'cooking-pot': red,
  soup: orange,
  utensils: cyan,
  'cake-slice': pink,
  shirt: blue,
  'shopping-bag': green,
  backpack: indigo,
  umbrella: violet,
  dumbbell: red,
  volleyball: amber,
  tent: green,
  sprout: green,
  'flower-2': pink,
  shovel: orange,
}

/**
 * The id must stay a, since the rectangle's fill refers to it; each file holds one ground, so the
 * name never clashes.
 */
const ground = (from, to) => `${gradient('a', from, to)}<rect width="400" height="400" fill="url(#a)"/>`
const picture = body => ({ width: 400, height: 400, body })

/**
 * The path climbs from app/public to the root and into server. The drawing script does not empty
 * that folder, so files of an article taken out of the table stay until deleted by hand.
 */
export default {
  'static/tallo/feature-shop.svg': tile('shopping-cart', orange),
  ...each(goods, (name, color) => [
    [
      `../../server/shop/pictures/${name}.svg`,
      picture(
        `${ground(lighter(color, 0.92), lighter(color, 0.72))}<ellipse cx="200" cy="318" rx="92" ry="11" fill="${lighter(color, 0.5)}"/><circle cx="200" cy="188" r="122" fill="${white}" fill-opacity=".7"/>${icon(name, 200, 194, 170, color, { stroke: 1.3, fill: lighter(color, 0.8) })}`,
      ),
    ],
    [
      `../../server/shop/pictures/${name}-2.svg`,
      picture(
        `${ground(lighter(color, 0.35), color)}<circle cx="330" cy="70" r="120" fill="${white}" fill-opacity=".12"/><circle cx="50" cy="370" r="90" fill="${white}" fill-opacity=".12"/><g transform="rotate(-10 200 200)">${icon(name, 200, 200, 230, white, { stroke: 1 })}</g>`,
      ),
    ],
  ]),
}
