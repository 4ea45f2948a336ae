/*
 * Describes the shop menu's entry that opens the wallet's balance page.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '我的余额', icon: 'balance-o', route: '/pages/user/wallet/money', place: 66 } satisfies ShopEntry
