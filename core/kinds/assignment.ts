/*
 * Declares homework that names its course without being part of it, so `partsOf('schedule')`
 * leaves it out.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '作业',
  counter: '项',
  icon: 'schedule',
  list: 'assignments',
  names: { courseId: 'schedule' },
  copies: { courseName: ['courseId', 'courseName'] },
} satisfies DeclaredKind
