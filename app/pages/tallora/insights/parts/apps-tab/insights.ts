/*
 * Describes the app tile that opens the insights, in the statistics group.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '洞察',
  icon: getFeatureIcon('insights'),
  route: '/pages/tallora/insights/index',
  group: '统计',
} satisfies AppTile
