/*
 * Gives the shop menu its entry for all goods.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '全部商品', icon: 'bag-o', route: '/pages/goods/list', place: 30 } satisfies ShopEntry
