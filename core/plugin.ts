// What the plugin marketplace tells of a plugin. It is an entry of a catalogue: no plugin's code is ever loaded or run.
import { type DateTime, toDateTimeString } from './date'
import { type Fields, type Id, idOf, listOf, parseList, textOf, toNumber } from './value'

export const pluginCategories = {
  productivity: '效率',
  lifestyle: '生活',
  education: '教育',
  entertainment: '娱乐',
  health: '健康',
  finance: '财务',
} as const

export interface Plugin {
  id: Id
  name: string
  author: string
  iconUrl: string
  description: string
  categoryName: string
  /** Without a "v". */
  version: string
  /** In yuan; null, where nothing is said of it. */
  price: number | null
  isOfficial: boolean
  downloadCount: number
  installCount: number
  /** 0 to 5. */
  averageRating: number
  ratingCount: number
  updateTime: DateTime
  /** In bytes. */
  size: number
  screenshots: string[]
  features: string[]
  status: number
  /** By whoever asks. */
  isInstalled: boolean
}

export const normalizePlugin = (record: Fields): Plugin => ({
  id: idOf(record.id),
  name: textOf(record.name),
  author: textOf(record.author),
  iconUrl: textOf(record.iconUrl) || textOf(record.icon) || '/static/img/default-plugin.png',
  description: textOf(record.description) || '暂无描述',
  categoryName: textOf(record.categoryName),
  version: textOf(record.version),
  price: toNumber(record.price ?? undefined, null),
  isOfficial: record.isOfficial === true,
  downloadCount: toNumber(record.downloadCount),
  installCount: toNumber(record.installCount),
  averageRating: toNumber(record.averageRating),
  ratingCount: toNumber(record.ratingCount),
  updateTime: toDateTimeString(record.updateTime),
  size: toNumber(record.size),
  screenshots: listOf(record.screenshots).map(textOf),
  features: parseList(record.features),
  status: typeof record.status === 'number' ? record.status : -1,
  isInstalled: record.isInstalled === true,
})

export const isFree = ({ price }: Plugin) => price === 0
export const pluginBadge = (plugin: Plugin) => (plugin.isOfficial ? '官方' : isFree(plugin) ? '免费' : '')
export const pluginPrice = (plugin: Plugin) => (isFree(plugin) ? '免费' : `¥${plugin.price ?? ''}`)

/** "9999", "1.2万" */
export const downloadText = (count: number) => (count >= 10_000 ? `${(count / 10_000).toFixed(1)}万` : String(count))

export function sizeText(bytes: number) {
  if (!bytes) return '未知'
  if (bytes < 1024) return `${bytes}B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / 1024 ** 2).toFixed(1)}MB`
}

/** How far one's own plugin has come, by its `status`. */
export const reviewStatuses = [
  { text: '草稿', tone: 'plain' },
  { text: '审核中', tone: 'warning' },
  { text: '已发布', tone: 'success' },
  { text: '已拒绝', tone: 'danger' },
] as const
export const publishedStatus = 2
export const reviewStatus = ({ status }: Plugin) => reviewStatuses[status] ?? reviewStatuses[0]

/** What a plugin in the catalogue is, by its `status`. */
export const releaseStatus = ({ status }: Plugin) => ['开发中', '已发布', '已下架', '已归档'][status] ?? '未知'
