/*
 * Describes the app tile that opens the records page.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '记录中心',
  icon: getFeatureIcon('memo'),
  route: '/pages/index/records',
  group: '记录',
} satisfies AppTile
