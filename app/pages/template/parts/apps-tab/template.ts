/*
 * Describes the tile that opens the smart templates, in the group 工具.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '智能模板',
  icon: getFeatureIcon('template'),
  route: '/pages/template/index',
  group: '工具',
} satisfies AppTile
