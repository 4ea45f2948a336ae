/*
 * Describes the shop menu's entry that opens the user's address list.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default {
  name: '收货地址',
  icon: 'location-o',
  route: '/pages/user/address/list',
  place: 80,
} satisfies ShopEntry
