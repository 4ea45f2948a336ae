/*
 * Makes goals with a target of 2, and taps them to check in, or to cancel that when pick(3) gives
 * 0.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'goal goalList createGoal updateGoal deleteGoal',
  texts: ['title', 'description'],
  sees: ['status', 'currentValue', 'targetValue', 'checkinRecords'],
  made: () => ({ targetValue: 2 }),
  taps: ({ pick, store }, { id }) => store('goal')[pick(3) ? 'checkIn' : 'cancelCheckIn']!(id),
} satisfies LivedKind
