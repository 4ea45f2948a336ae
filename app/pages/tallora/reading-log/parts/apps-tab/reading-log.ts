/*
 * Describes the tile that opens the reading log, in the group 记录.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '阅读日志',
  icon: getFeatureIcon('reading'),
  route: '/pages/tallora/reading-log/index',
  group: '记录',
} satisfies AppTile
