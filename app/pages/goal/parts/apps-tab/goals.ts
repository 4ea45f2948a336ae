/*
 * Describes the goals tile, whose route comes from the shared entries.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { goalListRoute } from '@/marlo/config/entries'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '目标管理',
  icon: getFeatureIcon('goal'),
  route: goalListRoute,
  group: '记录',
} satisfies AppTile
