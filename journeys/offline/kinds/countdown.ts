/*
 * Describes countdowns, and gives a new one a target date from the days in play.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'countdown countdownList createCountdown updateCountdown deleteCountdown',
  texts: ['title', 'description'],
  sees: ['targetDate'],
  made: ({ day }) => ({ targetDate: day() }),
} satisfies LivedKind
