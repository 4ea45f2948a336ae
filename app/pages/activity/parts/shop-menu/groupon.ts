/*
 * Describes the shop menu's entry for the list of group purchases.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '拼团', icon: 'friends-o', route: '/pages/activity/groupon/list', place: 60 } satisfies ShopEntry
