/*
 * Describes periods with a list of symptoms, and gives a new one its first day but no last one.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'period periodList recordPeriod updatePeriodRecord deletePeriodRecord',
  texts: ['note'],
  sees: ['startDate', 'endDate', 'flow'],
  lists: { symptoms: text => text },
  made: ({ day }) => ({ startDate: day() }),
} satisfies LivedKind
