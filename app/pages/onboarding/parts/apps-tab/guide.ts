import type { AppTile } from '@/marlo/config/app-tile'

export default {
  name: '新手引导',
  icon: 'flag',
  // a finished guide would only lead back to the first tab
  route: '/pages/onboarding/wizard?again=1',
  group: '工具',
} satisfies AppTile
