import { taskStatus } from '#core/task'
import { sql } from '../database'
import { routes } from '../routes'
import { tasks } from './task'

export default routes('/tallora/dashboard', {
  /** What the user's day holds. */
  'GET /today': {
    run: ({ user }) => {
      const isToday = sql`date(dueDate) = ${user.today}`
      const total = tasks.count(user, isToday)
      return { taskStats: { total, pending: tasks.count(user, sql`${isToday} AND status <> ${taskStatus.done}`) } }
    },
  },
})
