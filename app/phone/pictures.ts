// Pictures of the user's. A local path serves as an address on every page, until the app closes.
import type Viewer from 'photoswipe'
import { loadPicture, newCanvas, toBlob } from './canvas'
import { cover } from './covers'
import { layers, toast } from './feedback'
import { endingOf, pickFiles, saveFile } from './files'

/** The longest side, in pixels, and the size, in bytes, that a picked picture keeps. */
const longest = 1600
const largest = 500_000

/** Local paths of pictures from the album or the camera; none when the user picked none. */
export async function pickPictures({ count = 9, camera = false }: { count?: number; camera?: boolean } = {}) {
  const files = await pickFiles({
    accept: 'image/*',
    ...(count > 1 && { multiple: '' }),
    ...(camera && { capture: 'environment' }),
  })
  const pictures = files.filter(({ type }) => type.startsWith('image/'))
  const others = pictures.splice(count).length
  if (others) toast(`只能再添加 ${count} 张，其余 ${others} 张没有添加`, { duration: 3000 })
  return Promise.all(pictures.map(async file => URL.createObjectURL(await shrink(file))))
}

/** A photo of today's phones has ten times the size that a screen can show. */
async function shrink(file: File): Promise<Blob> {
  if (file.type === 'image/gif') return file // may move
  try {
    const picture = await createImageBitmap(file)
    const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
    if (scale === 1 && file.size <= largest) return file
    const { canvas, context } = newCanvas(picture.width * scale, picture.height * scale)
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return await toBlob(canvas, 'image/jpeg')
  } catch {
    return file // a kind that this browser can't read; the server decides
  }
}

/** Shows pictures over the whole window, to be leafed through and enlarged. */
export async function previewPictures(urls: string[], current = urls[0] ?? '') {
  const [{ default: PictureViewer }] = await Promise.all([import('photoswipe'), import('photoswipe/style.css')])
  const viewer = new PictureViewer({
    dataSource: urls.map(src => ({ src, width: innerWidth, height: innerWidth })),
    index: Math.max(0, urls.indexOf(current)),
    showHideAnimationType: 'none',
    bgOpacity: 1,
    tapAction: 'close',
    closeTitle: '关闭',
    zoomTitle: '放大',
    arrowPrevTitle: '上一张',
    arrowNextTitle: '下一张',
    errorMsg: '图片加载失败',
  })
  // how large a picture is shows when it has come
  const fit = ({ slide }: { slide?: Viewer['currSlide'] }) => {
    const { element } = slide?.content ?? {}
    if (!slide || !(element instanceof HTMLImageElement) || !element.naturalWidth) return
    slide.width = element.naturalWidth
    slide.height = element.naturalHeight
    slide.currZoomLevel = slide.zoomLevels.initial // else it would keep what it shows
    slide.resize()
  }
  viewer.on('slideLoad', fit)
  viewer.on('loadComplete', fit)
  viewer.on('close', () => {
    viewer.element?.remove() // at once: the phone may have been locked
    layers.cover = undefined
    uncover()
  })
  const close = () => viewer.close()
  const uncover = cover(close)
  layers.cover = close
  viewer.init()
  viewer.element?.setAttribute('aria-label', '查看图片')
}

export async function pictureInfo(url: string) {
  const { naturalWidth: width, naturalHeight: height } = await loadPicture(url)
  return { path: url, width, height }
}

/** Puts a picture among the user's own files. */
export async function savePicture(path: string) {
  const reply = await fetch(path)
  if (!reply.ok) throw new Error(`No picture at ${path}`)
  const picture = await reply.blob()
  saveFile(`${Date.now()}.${endingOf(picture.type)}`, picture)
}
