/*
 * Describes the app tile that opens the family page.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '家庭',
  icon: getFeatureIcon('family'),
  route: '/pages/family/index',
  group: '协作',
} satisfies AppTile
