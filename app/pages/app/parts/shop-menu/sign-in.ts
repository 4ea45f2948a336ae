/*
 * Describes the shop menu's entry for the sign-in page at /pages/app/sign.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '签到', icon: 'sign', route: '/pages/app/sign', place: 62 } satisfies ShopEntry
