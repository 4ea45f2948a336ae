/*
 * Describes the app tile that opens the life stage profile, among the records.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '人生档案',
  icon: getFeatureIcon('member'),
  route: '/pages/tallora/lifestage-profile',
  group: '记录',
} satisfies AppTile
