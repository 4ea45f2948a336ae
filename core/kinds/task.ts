/*
 * Declares tasks, which may name a parent task without being part of it; `alone` holds what stops
 * a task from repeating.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '事项',
  title: '待办事项',
  icon: 'todo',
  list: 'tasks',
  trash: 1,
  names: { parentId: 'task' },
  alone: { repeatType: 0, repeatInterval: 1, repeatDays: '', repeatNthDay: null, repeatEndDate: null },
  byHand: ['subtasks'],
  sharedIn: ['family', 'team'],
} satisfies DeclaredKind
