/*
 * Gives the shop menu its entry for the commission page.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '分销中心', icon: 'friends-o', route: '/pages/commission/index', place: 90 } satisfies ShopEntry
