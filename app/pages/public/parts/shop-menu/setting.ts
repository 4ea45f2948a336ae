/*
 * Describes one shop entry as data, leading to the settings page.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '系统设置', icon: 'setting-o', route: '/pages/public/setting', place: 90 } satisfies ShopEntry
