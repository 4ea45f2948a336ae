/*
 * Describes the tile that opens the team list, in the group 协作.
 */
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '团队',
  icon: getFeatureIcon('team'),
  route: '/pages/tallora/team/list',
  group: '协作',
} satisfies AppTile
