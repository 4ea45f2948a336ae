/*
 * Describes the tile that opens the task list, in the group 记录.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '任务',
  icon: getFeatureIcon('todo'),
  route: '/pages/tallora/task/list',
  group: '记录',
} satisfies AppTile
