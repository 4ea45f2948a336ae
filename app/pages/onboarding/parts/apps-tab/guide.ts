import type { AppTile } from '@/marlo/config/app-tile'
import { getFeatureIcon } from '@/marlo/config/feature-icon'

export default {
  name: '新手引导',
  icon: getFeatureIcon('guide'),
  // a finished guide would only lead back to the first tab
  route: '/pages/onboarding/wizard?again=1',
  group: '工具',
} satisfies AppTile
