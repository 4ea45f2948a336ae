/*
 * Makes tasks with and without repetition, and completes them singly or in a batch.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'todo taskList createTask updateTask deleteTask',
  texts: ['title', 'description'],
  sees: ['status', 'dueDate', 'repeatType', 'repeatInterval', 'priority'],
  lists: { tags: text => text, subtasks: title => ({ title }) },
  // repeatType is 1 only when pick(3) gives 0, and the due date is empty when pick(2) does.
  made: ({ pick, day }) => ({ repeatType: pick(3) ? 0 : 1, dueDate: pick(2) ? `${day()}T10:00:00` : '' }),
  taps: ({ pick, some, store }, { id }) =>
    pick(4)
      ? store('todo').toggleTaskComplete!(id)
      : store('todo').batchCompleteTasks!(some('task').map(each => each.id)),
} satisfies LivedKind
