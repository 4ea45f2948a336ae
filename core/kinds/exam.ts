/*
 * Declares exams, which follow the `courseName` of the schedule record that `courseId` names.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '考试',
  counter: '场',
  icon: 'schedule',
  list: 'exams',
  names: { courseId: 'schedule' },
  copies: { courseName: ['courseId', 'courseName'] },
} satisfies DeclaredKind
