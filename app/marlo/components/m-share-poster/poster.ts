/*
 * Describes a share poster as data for the painter, which draws the views in the order of the
 * list. The kind of share chooses between two fixed layouts, 300 wide.
 */
import type { ShareInfo } from '@/marlo/helper/share'
import type { Drawing, View } from '../l-painter/painter'

const width = 300
const edge = 24
const inner = width - 2 * edge

/**
 * The mark is part of the length: 31 characters clipped to 30 become 29 and "…".
 */
const clipped = (text: string, length: number) => (text.length > length ? `${text.slice(0, length - 1)}…` : text)
/**
 * Without maxWidth the key is left out, and the painter keeps the text on one line.
 */
const text = (text: string, left: number, top: number, fontSize: number, color: string, maxWidth?: number): View => ({
  type: 'text',
  text,
  css: { left, top, fontSize, color: `var(--color-${color})`, ...(maxWidth && { maxWidth }) },
})
const code = (link: string, left: number, top: number, size: number): View => ({
  type: 'qrcode',
  text: link,
  css: { left, top, width: size, height: size },
})

/** Invites to the app. */
function invitation(link: string, sharer: string): Drawing {
  return {
    css: { width, height: 416 },
    views: [
      { type: 'image', src: '/icons/app.svg', css: { left: edge, top: 28, width: 48, height: 48 } },
      text('澄序记', edge + 60, 28, 20, 'text'),
      text('把今天安排得更清楚', edge + 60, 56, 13, 'text-3'),
      text(`${clipped(sharer, 10)}邀请你一起使用`, edge, 108, 17, 'text', inner),
      code(link, 58, 152, 184),
      text('扫码打开', 122, 360, 14, 'text-3'),
    ],
  }
}

/** Recommends what is sold; its picture keeps its proportions. */
function recommendation({ poster, link }: ShareInfo, sharer: string, { width: w, height: h }: Size): Drawing {
  // A picture of 800 by 400 has scale 252 / 800 = 0.315, becomes 252 by 126 and is centred in its
  // square at left 24, top 87. A size of 0 by 0 gives NaN, which the painter counts as missing, so
  // no picture is drawn.
  const scale = inner / Math.max(w, h)
  const picture = { width: w * scale, height: h * scale }
  const { title = '', image = '', price = '', original_price: former = '', grouponNum } = poster
  // A group's size goes before the former price; with neither the line is empty.
  const note = grouponNum ? `${grouponNum}人团` : former ? `原价 ￥${former}` : ''
  return {
    css: { width, height: 476 },
    views: [
      {
        type: 'image',
        src: image,
        css: { ...picture, left: (width - picture.width) / 2, top: edge + (inner - picture.height) / 2 },
      },
      text(clipped(title, 30), edge, 290, 16, 'text', inner),
      text(price ? `￥${price}` : '', edge, 350, 24, 'danger'),
      text(note, edge, 386, 13, 'text-3'),
      text(`${clipped(sharer, 10)}推荐给你`, edge, 430, 13, 'text-2'),
      code(link, width - edge - 88, 364, 88),
    ],
  }
}

interface Size {
  width: number
  height: number
}
/**
 * Whatever isn't of type 'user' is laid out as goods; only that layout uses the picture's size.
 */
export const posterOf = (info: ShareInfo, sharer: string, picture: Size) =>
  info.poster.type === 'user' ? invitation(info.link, sharer) : recommendation(info, sharer, picture)
