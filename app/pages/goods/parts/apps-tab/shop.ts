/*
 * Describes the shop tile, whose route passes the home page's id as a query.
 */
import { homePage } from '#core/diyPage'
import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '商城',
  icon: getFeatureIcon('shop'),
  route: `/pages/index/page?id=${homePage}`,
  group: '商城',
} satisfies AppTile
