/*
 * Describes the order list's shop menu entry, at place 32.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '我的订单', icon: 'orders-o', route: '/pages/order/list', place: 32 } satisfies ShopEntry
