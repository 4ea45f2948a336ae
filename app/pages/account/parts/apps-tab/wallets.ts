/*
 * Describes the tile that opens the page of booking wallets.
 */
import type { AppTile } from '@/marlo/config/app-tile'

export default {
  name: '记账钱包',
  icon: 'wallet',
  route: '/pages/account/wallets',
  group: '工具',
} satisfies AppTile
