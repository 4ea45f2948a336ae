import type { AppTile } from '@/marlo/config/app-tile'

export default {
  name: '通知中心',
  icon: 'notification-filled',
  route: '/pages/notification/index',
  group: '工具',
} satisfies AppTile
