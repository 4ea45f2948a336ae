// Draws a poster from its description: pictures, texts and QR codes on white, one after another.
import { loadPicture } from '@/phone/canvas'

type Length = number | string
export interface View {
  type: 'image' | 'text' | 'qrcode'
  css?: {
    left?: Length
    top?: Length
    width?: Length
    height?: Length
    fontSize?: Length
    lineHeight?: Length
    /** Longer texts are wrapped. */
    maxWidth?: Length
    /** A colour, or a variable of the theme: 'var(--color-danger)'. */
    color?: string
  }
  src?: string
  text?: string
}
export interface Drawing {
  css?: { width?: Length; height?: Length }
  views?: View[]
}

/** A length in px: 145, '145' or '145px'. What is no length above 0 counts as missing. */
export function sizeOf(value: Length | undefined, otherwise = 0) {
  const size = Number(typeof value === 'string' ? value.replace(/px$/, '') : value)
  return size > 0 && Number.isFinite(size) ? size : otherwise
}

/** Cuts a text into lines, between any two characters. One that is too wide by itself still gets a line. */
export function wrap(text: string, maxWidth: number, widthOf: (text: string) => number) {
  const lines: string[] = []
  let line = ''
  for (const character of text) {
    if (maxWidth && line && widthOf(line + character) > maxWidth) {
      lines.push(line)
      line = ''
    }
    line += character
  }
  return [...lines, line]
}

function drawText(context: CanvasRenderingContext2D, { text = '', css = {} }: View) {
  const fontSize = sizeOf(css.fontSize, 14)
  const lineHeight = sizeOf(css.lineHeight, Math.round(fontSize * 1.4))
  const theme = getComputedStyle(context.canvas)
  context.font = `${fontSize}px ${theme.fontFamily}`
  context.fillStyle = (css.color ?? '#111827').replace(/^var\((.+)\)$/, (_, name) => theme.getPropertyValue(name))
  const lines = wrap(text, sizeOf(css.maxWidth), part => context.measureText(part).width)
  lines.forEach((line, n) => context.fillText(line, sizeOf(css.left), sizeOf(css.top) + fontSize + n * lineHeight))
}

async function drawPicture(context: CanvasRenderingContext2D, { src, css = {} }: View) {
  const [width, height] = [sizeOf(css.width), sizeOf(css.height)]
  if (!src || !width || !height) return
  // a picture that doesn't come, or may not be copied, is missing on the poster; the rest is still worth having
  const picture = await loadPicture(src).catch(() => undefined)
  if (picture) context.drawImage(picture, sizeOf(css.left), sizeOf(css.top), width, height)
}

async function drawCode(context: CanvasRenderingContext2D, { text = '', css = {} }: View) {
  const { default: newCode } = await import('qrcode-generator')
  const code = newCode(0, 'M')
  code.addData(String.fromCharCode(...new TextEncoder().encode(text)))
  code.make()
  const count = code.getModuleCount()
  const [left, top] = [sizeOf(css.left), sizeOf(css.top)]
  const cell = Math.min(sizeOf(css.width), sizeOf(css.height)) / count
  context.fillStyle = '#000000'
  for (let row = 0; row < count; row++)
    for (let column = 0; column < count; column++)
      // a little wider than its cell: no light lines between neighbours
      if (code.isDark(row, column)) context.fillRect(left + column * cell, top + row * cell, cell + 0.2, cell + 0.2)
}

const brushes = { text: drawText, image: drawPicture, qrcode: drawCode }

export async function draw(context: CanvasRenderingContext2D, width: number, height: number, views: View[] = []) {
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, width, height)
  for (const view of views) await brushes[view.type]?.(context, view)
}
