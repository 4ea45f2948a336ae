/*
 * Describes the shop menu's entry for the mall where points are spent.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '积分商城', icon: 'gift-o', route: '/pages/activity/point/list', place: 64 } satisfies ShopEntry
