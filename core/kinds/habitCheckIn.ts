/*
 * Declares check-ins, one for a habit and day, that go and come back with the habit.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '打卡',
  counter: '次',
  icon: 'habit',
  list: 'habitCheckIns',
  names: { habitId: 'habit' },
  partOf: ['habitId'],
  one: ['habitId', 'day'],
} satisfies DeclaredKind
