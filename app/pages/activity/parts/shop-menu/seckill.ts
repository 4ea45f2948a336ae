/*
 * Describes the shop menu's entry for the list of flash sales.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '秒杀', icon: 'fire-o', route: '/pages/activity/seckill/list', place: 62 } satisfies ShopEntry
