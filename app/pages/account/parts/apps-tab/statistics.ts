/*
 * Describes the tile that opens the booking statistics, its icon looked up by feature.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '账单统计',
  icon: getFeatureIcon('stats'),
  route: '/pages/account/statistics',
  group: '统计',
} satisfies AppTile
