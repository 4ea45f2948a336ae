/*
 * Makes check-ins for a day, and marks their list as one without a fixed order.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'habitCheckIn checkInList createCheckIn',
  texts: ['remark'],
  sees: ['day'],
  made: ({ day }) => ({ day: day() }),
  isUnordered: true,
} satisfies LivedKind
