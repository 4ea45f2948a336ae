/*
 * Describes the shop menu's entry for the user's own group purchases.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default {
  name: '我的拼团',
  icon: 'cluster-o',
  route: '/pages/activity/groupon/order',
  place: 36,
} satisfies ShopEntry
