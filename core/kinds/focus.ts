/*
 * Declares focus records, which travel as 'focus' because no `list` is given.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '专注',
  counter: '次',
  icon: 'focus',
  names: { taskId: 'task' },
  copies: { taskTitle: ['taskId', 'title'] },
  endsOthers: true,
} satisfies DeclaredKind
