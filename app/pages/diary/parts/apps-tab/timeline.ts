/*
 * Describes the app tile that opens the diary timeline.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '日记时间线',
  icon: getFeatureIcon('diary'),
  route: '/pages/diary/timeline',
  group: '记录',
} satisfies AppTile
