/*
 * Describes courses, whose calls in the schedule store are named partly after course, partly after
 * schedule.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'schedule scheduleList createCourse updateCourse deleteSchedule',
  texts: ['name', 'teacher'],
  sees: ['weekDay'],
} satisfies LivedKind
