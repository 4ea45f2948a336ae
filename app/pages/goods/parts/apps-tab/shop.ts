import { homePage } from '#core/diyPage'
import type { AppTile } from '@/marlo/config/app-tile'

export default {
  name: '商城',
  icon: '/static/img/shop/tools/cart.png',
  route: `/pages/index/page?id=${homePage}`,
  group: '商城',
} satisfies AppTile
