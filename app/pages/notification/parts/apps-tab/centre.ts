/*
 * Describes the app tile that opens the notification page, among the tools.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '通知中心',
  icon: getFeatureIcon('notification'),
  route: '/pages/notification/index',
  group: '工具',
} satisfies AppTile
