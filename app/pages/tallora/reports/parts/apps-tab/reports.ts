/*
 * Describes the tile that opens the reports, in the group 统计.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '报告',
  icon: getFeatureIcon('reports'),
  route: '/pages/tallora/reports/index',
  group: '统计',
} satisfies AppTile
