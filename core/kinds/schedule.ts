/*
 * Declares the timetable, which phones keep for families too, and which assignments and exams
 * name.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '课程表',
  icon: 'schedule',
  list: 'schedules',
  trash: 6,
  sharedIn: ['family'],
} satisfies DeclaredKind
