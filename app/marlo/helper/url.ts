// Full addresses of pictures and files, from what records and the app itself say of them.
import { lookUp } from '#core/value'
import { env } from '@/marlo/config'
import { useAppStore } from '@/marlo/store/app'

const codes = ['nw', 'north', 'ne', 'west', 'center', 'east', 'sw', 'south', 'se']
const positions = (names: string): Record<string, string> =>
  Object.fromEntries(names.split(' ').map((name, i) => [name, codes[i]!]))

/** Which part of a picture stays when it is cut, in the words of each storage service. */
export const gravityCode = {
  aliyun: positions('north_west north north_east west center east south_west south south_east'),
  qcloud: positions('northwest north northeast west center east southwest south southeast'),
  qiniu: positions('NorthWest North NorthEast West Center East SouthWest South SouthEast'),
}

interface Thumb {
  width?: number | string
  height?: number | string
  mode?: 'lfit' | 'mfit' | 'fill' | 'pad' | 'fixed'
  quality?: number
  gravity?: string
}

/** What a storage service is asked to make of a picture. */
function resizing(filesystem: string, options: Thumb) {
  const { width = '200', height = '200', mode = 'lfit', quality = 90, gravity = 'center' } = options
  const size = `${width}x${height}`
  const withQuality = (name: string) => (quality > 0 && quality < 100 ? `/${name}${quality}` : '')
  const fitted = { lfit: `${size}>`, mfit: `!${size}r`, fill: size, pad: `${size}>`, fixed: `${size}!` }

  if (filesystem === 'aliyun')
    return `x-oss-process=image/resize,m_${mode},w_${width},h_${height}${withQuality('quality,q_')}`
  if (filesystem === 'qcloud') {
    const cut = mode === 'fill' ? `/gravity/${lookUp(gravityCode.qcloud, gravity) ?? 'center'}` : ''
    const shape = mode === 'pad' ? `${size}/pad/1` : fitted[mode]
    return `imageMogr2/${cut ? 'crop' : 'thumbnail'}/${shape}${cut}${withQuality('rquality/')}`
  }
  if (filesystem === 'qiniu') {
    const cut = mode === 'fill' ? `/gravity/${lookUp(gravityCode.qiniu, gravity) ?? 'center'}/crop/${size}` : ''
    return `imageMogr2/thumbnail/${fitted[cut ? 'mfit' : mode]}${cut}${withQuality('quality/')}`
  }
  return ''
}

/** A stored file. */
export function cdn(path = '', base = '') {
  if (!path || path.startsWith('http')) return path
  return (base || useAppStore().info.cdnurl) + path
}

/** A stored picture in the size that is shown, where the storage service can make one. */
export function thumb(path = '', options: Thumb = {}) {
  const { filesystem } = useAppStore().info
  const address = cdn(path)
  return !address || filesystem === 'public' ? address : `${address}?${resizing(filesystem, options)}`
}

/** A picture of the app's own. */
function ownPicture(path = '', base = '') {
  const from = base || env.staticBaseUrl
  return from === 'local' ? path : cdn(path, from)
}

/** The same, as a style's value. Quotes and escapes, since an address may come from a record. */
export function css(path = '', base = '') {
  const address = ownPicture(path, base).replace(/["\\\n\r\f]/g, encodeURIComponent)
  return `url("${address}")`
}

export const url = { cdn, thumb, static: ownPicture, css }
