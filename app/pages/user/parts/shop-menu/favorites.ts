/*
 * Describes the shop menu's entry that opens the user's collected goods.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '收藏', icon: 'star-o', route: '/pages/user/goods-collect', place: 40 } satisfies ShopEntry
