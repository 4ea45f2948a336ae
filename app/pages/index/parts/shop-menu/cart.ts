/*
 * Describes the cart's entry in the shop menu, at place 20.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '购物车', icon: 'cart-o', route: '/pages/index/cart', place: 20 } satisfies ShopEntry
