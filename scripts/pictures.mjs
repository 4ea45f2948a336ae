// Draws every picture that comes with the app. Each feature says in a file of its own, scripts/pictures/memo.mjs say,
// what its pictures are called and made of; nothing else has to know of them. To add or change one, edit that and run
// `node scripts/pictures.mjs`. It makes app/public/static and app/public/icons anew, so nothing else may live there; the
// outcome is committed.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import process from 'node:process'
import zlib from 'node:zlib'
import { chromium } from 'playwright-core'
import { findChromium } from './chromium.mjs'
import { lucide } from './shapes.mjs'

const out = join(import.meta.dirname, '../app/public')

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

const files = readdirSync(join(import.meta.dirname, 'pictures'))
const features = await Promise.all(files.map(file => import(`./pictures/${file}`)))
const pictures = features.flatMap(feature => Object.entries(feature.default))

for (const folder of ['static', 'icons']) rmSync(join(out, folder), { recursive: true, force: true })
const executablePath = await findChromium()
const browser = await chromium.launch(executablePath ? { executablePath } : {})
const page = await browser.newPage()
let bytes = 0
for (const [name, picture] of pictures) {
  const { width, scale = 3 } = picture
  const content = name.endsWith('.svg') ? svg(picture) : png(await paint(page, picture, scale), width * scale)
  const path = join(out, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  bytes += content.length
}
await browser.close()
writeFileSync(join(out, 'static/LICENSE-icons.txt'), readFileSync(join(lucide, 'LICENSE')))
process.stdout.write(`${pictures.length} pictures, ${Math.round(bytes / 1024)} KB\n`)
