/*
 * Describes habits, where a tap ticks or unticks and so changes the dates, streak and total.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'habit habitList createHabit updateHabit deleteHabit',
  texts: ['title', 'description'],
  sees: ['checkInDates', 'currentStreak', 'totalCheckIns'],
  taps: ({ store }, { id }) => store('habit').toggleCheckIn!(id),
} satisfies LivedKind
