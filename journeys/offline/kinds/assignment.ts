/*
 * Describes assignments for the days of chance, where a tap turns their completion on or off.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'assignment assignmentList createAssignment updateAssignment deleteAssignment',
  texts: ['title', 'description'],
  sees: ['courseName', 'status'],
  taps: ({ store }, { id }) => store('assignment').toggleAssignmentComplete!(id),
} satisfies LivedKind
