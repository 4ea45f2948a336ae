/*
 * Describes the app tile that opens the focus timer.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '专注',
  icon: getFeatureIcon('focus'),
  route: '/pages/focus/timer',
  group: '工具',
} satisfies AppTile
