/*
 * Describes the app tile that opens the plugin marketplace, among the tools.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '插件市场',
  icon: getFeatureIcon('plugin'),
  route: '/pages/tallora/plugin-marketplace/index',
  group: '工具',
} satisfies AppTile
