/*
 * Describes the after-sale list's shop menu entry, at place 34.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '售后', icon: 'after-sale', route: '/pages/order/aftersale/list', place: 34 } satisfies ShopEntry
