/*
 * Describes the app tile that opens the day's overview, among the records.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '今日总览',
  icon: getFeatureIcon('todo'),
  route: '/pages/tallora/index',
  group: '记录',
} satisfies AppTile
