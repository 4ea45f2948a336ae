/*
 * Describes the shop menu's entry that opens the user's goods log.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '足迹', icon: 'clock-o', route: '/pages/user/goods-log', place: 50 } satisfies ShopEntry
