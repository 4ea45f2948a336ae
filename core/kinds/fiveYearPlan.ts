/*
 * Declares a kind that stands behind those with trash numbers in `declaredKinds`.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '五年规划',
  icon: 'goal',
  list: 'fiveYearPlans',
} satisfies DeclaredKind
