/*
 * Describes the shop menu's entry that opens the wallet's score page.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '我的积分', icon: 'points', route: '/pages/user/wallet/score', place: 64 } satisfies ShopEntry
