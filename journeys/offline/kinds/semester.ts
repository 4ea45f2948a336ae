/*
 * Describes semesters, where a tap makes the tapped one the current semester.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'semester semesterList createSemester updateSemester deleteSemester',
  texts: ['name', 'remark'],
  sees: ['isCurrent', 'isArchived'],
  taps: ({ store }, { id }) => store('semester').setCurrentSemester!(id),
} satisfies LivedKind
