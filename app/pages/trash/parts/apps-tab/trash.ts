/*
 * Describes the tile that opens the trash, in the group 工具.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '回收站',
  icon: getFeatureIcon('trash'),
  route: '/pages/trash/trash',
  group: '工具',
} satisfies AppTile
