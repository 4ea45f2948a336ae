/*
 * Gives the shop menu its entry for the coupon list.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '领券中心', icon: 'coupon-o', route: '/pages/coupon/list', place: 60 } satisfies ShopEntry
