/*
 * Describes one shop entry as data, leading to the recharge page.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '充值', icon: 'balance-o', route: '/pages/pay/recharge', place: 90 } satisfies ShopEntry
