/*
 * Describes one shop entry as data, leading to the common questions.
 */
import type { ShopEntry } from '@/marlo/config/shop-entry'

export default { name: '常见问题', icon: 'question-o', route: '/pages/public/faq', place: 80 } satisfies ShopEntry
