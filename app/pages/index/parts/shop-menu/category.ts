/*
 * Describes the category page's shop menu entry, at place 10.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '分类', icon: 'apps-o', route: '/pages/index/category', place: 10 } satisfies ShopEntry
