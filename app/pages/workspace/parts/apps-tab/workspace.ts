/*
 * Describes the workspace's app tile; its icon is looked up once, on import.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '工作空间',
  icon: getFeatureIcon('workspace'),
  route: '/pages/workspace/index',
  group: '记录',
} satisfies AppTile
