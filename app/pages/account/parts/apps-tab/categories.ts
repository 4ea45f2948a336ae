/*
 * Describes the tile that opens the page of booking categories.
 */
import type { AppTile } from '@/marlo/config/app-tile'

export default {
  name: '记账分类',
  icon: 'layout-grid',
  route: '/pages/account/categories',
  group: '工具',
} satisfies AppTile
