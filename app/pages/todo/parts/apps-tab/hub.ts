/*
 * Describes the tile that opens the to-do page, in the group 记录.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '事项',
  icon: getFeatureIcon('todo'),
  route: '/pages/index/todo',
  group: '记录',
} satisfies AppTile
