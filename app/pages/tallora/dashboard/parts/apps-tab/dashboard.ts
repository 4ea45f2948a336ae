/*
 * Describes the app tile that opens the dashboard, in the statistics group.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '仪表板',
  icon: getFeatureIcon('stats'),
  route: '/pages/tallora/dashboard/index',
  group: '统计',
} satisfies AppTile
