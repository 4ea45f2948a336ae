import { addDays, type Day, mondayOf } from '#core/date'
import type { Task } from '#core/task'
import { isDueOn } from '#core/task-due'

/** How the hub's list can be looked at. A week ends on Sunday; whatever is late belongs into it. */
export const filters = [
  { value: 'all', text: '全部', has: () => true },
  { value: 'today', text: '今天', has: isDueOn },
  {
    value: 'week',
    text: '本周',
    has: ({ dueDate }: Task, today: Day) => dueDate !== '' && dueDate.slice(0, 10) <= addDays(mondayOf(today), 6),
  },
  { value: 'completed', text: '已完成', has: ({ completed }: Task) => completed },
] as const
