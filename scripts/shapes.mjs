// What the pictures in scripts/pictures are made of: the icons of lucide-static and a few shapes, in one style. A picture
// is { width, height, body }, its body in SVG.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export const lucide = join(import.meta.dirname, '../node_modules/lucide-static')

export const blue = '#3b82f6'
export const indigo = '#6366f1'
export const violet = '#8b5cf6'
export const pink = '#ec4899'
export const red = '#ef4444'
export const orange = '#f97316'
export const amber = '#f59e0b'
export const green = '#10b981'
export const cyan = '#06b6d4'
export const ink = '#334155'
export const grey = '#94a3b8'
export const white = '#ffffff'

/** An icon of `size`, its middle at x, y. */
export function icon(name, x, y, size, color, { stroke = 2, fill = 'none' } = {}) {
  const lines = readFileSync(join(lucide, `icons/${name}.svg`), 'utf8')
    .replace(/<!--.*?-->\s*<svg[^>]*>|<\/svg>/gs, '')
    .replace(/\s+/g, ' ')
    .replace(/ ?(\/?>) ?/g, '$1')
  const at = `translate(${x - size / 2} ${y - size / 2}) scale(${size / 24})`
  return `<g transform="${at}" fill="${fill}" stroke="${color}" stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round">${lines}</g>`
}

/** Two colours from corner to corner, or from left to right; `id` is the gradient's name within its picture. */
export const gradient = (id, from, to, isFlat = false) =>
  `<linearGradient id="${id}" x2="1" y2="${isFlat ? 0 : 1}"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`
export const mix = (color, other, part) =>
  `#${[1, 3, 5]
    .map(i => [color, other].map(text => Number.parseInt(text.slice(i, i + 2), 16)))
    .map(([a, b]) =>
      Math.round(a + (b - a) * part)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
export const lighter = (color, part = 0.2) => mix(color, white, part)

/** A white icon on a coloured tile: what stands for a feature. */
export const tile = (name, color, { width = 48, radius = 0.3 } = {}) => ({
  width,
  height: width,
  body: `${gradient('a', lighter(color), color)}<rect width="${width}" height="${width}" rx="${width * radius}" fill="url(#a)"/>${icon(name, width / 2, width / 2, width * 0.54, white)}`,
})
export const disc = (name, color) => tile(name, color, { radius: 0.5 })

/** A coloured icon on a pale tile: what stands for a choice. */
export const soft = (name, color) => ({
  width: 48,
  height: 48,
  body: `<rect width="48" height="48" rx="14" fill="${lighter(color, 0.88)}"/>${icon(name, 24, 24, 24, color)}`,
})

/** The bare icon. */
export const line = (name, color, width = 24, options = {}) => ({
  width,
  height: width,
  body: icon(name, width / 2, width / 2, width, color, options),
})

/** A card on a pale cloud: what an empty list shows. */
export const scene = (name, color) => ({
  width: 200,
  height: 150,
  body: `<ellipse cx="100" cy="132" rx="62" ry="7" fill="${lighter(color, 0.82)}"/>
<path d="M38 96a30 30 0 0 1 12-58 42 42 0 0 1 78-6 32 32 0 0 1 38 28 24 24 0 0 1-8 46H60a26 26 0 0 1-22-10z" fill="${lighter(color, 0.9)}"/>
<rect x="62" y="52" width="76" height="76" rx="20" fill="${lighter(color, 0.62)}" transform="rotate(-8 100 90)"/>
<rect x="62" y="50" width="76" height="76" rx="20" fill="${white}" stroke="${lighter(color, 0.7)}" stroke-width="1.5"/>
${icon(name, 100, 88, 38, color, { stroke: 1.6 })}
<circle cx="156" cy="34" r="5" fill="${lighter(color, 0.55)}"/><circle cx="44" cy="28" r="3.5" fill="${lighter(color, 0.6)}"/><path d="M170 84v10M165 89h10" stroke="${lighter(color, 0.45)}" stroke-width="2.5" stroke-linecap="round"/>`,
})

export const portrait = (color, back) => ({
  width: 64,
  height: 64,
  body: `<rect width="64" height="64" fill="${back}"/><circle cx="32" cy="25" r="11" fill="${color}"/><path d="M10 64c0-15 10-23 22-23s22 8 22 23z" fill="${color}"/>`,
})

/** A coloured band with pale rings: what lies under a heading. Without colours only the rings, for bands that a page colours. */
export const band = (width, height, from, to = from, radius = 0) => ({
  width,
  height,
  scale: 2,
  body: `${from ? gradient('a', from, to) : ''}<clipPath id="b"><rect width="${width}" height="${height}" rx="${radius}"/></clipPath><g clip-path="url(#b)">
${from ? `<rect width="${width}" height="${height}" fill="url(#a)"/>` : ''}<g fill="${white}" fill-opacity=".1"><circle cx="${width * 0.92}" cy="${height * 0.1}" r="${height * 0.55}"/><circle cx="${width * 0.78}" cy="${height * 1.05}" r="${height * 0.42}"/><circle cx="${width * 0.04}" cy="${height * 0.95}" r="${height * 0.3}"/></g></g>`,
})

/** A button's face; its caption is the page's. */
export const face = (from, to, width = 120, height = 40) => ({
  width,
  height,
  scale: 2,
  body: `${gradient('a', from, to, true)}<rect width="${width}" height="${height}" rx="${height / 2}" fill="url(#a)"/>`,
})

/** Pictures that are drawn alike, from a table: `draw` answers the name and the picture of each entry, or of several. */
export const each = (table, draw) =>
  Object.fromEntries(Object.entries(table).flatMap(([key, value]) => draw(key, value)))
