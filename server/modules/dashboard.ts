import { dashboardFields } from '#core/dashboard'
import { taskStatus } from '#core/task'
import { sql } from '../database'
import { records } from '../records'
import { routes } from '../routes'
import { tasks } from './task'

/** Charts that a user has put together. What they show, the app works out from his records. */
const dashboards = records('dashboard', dashboardFields, { offline: true, most: 1000, title: ({ name }) => name })

export default routes('/tallora/dashboard', routes('/custom', dashboards.crud), {
  /** What the user's day holds. */
  'GET /today': {
    run: ({ user }) => {
      const isToday = sql`date(dueDate) = ${user.today}`
      const total = tasks.count(user, isToday)
      return { taskStats: { total, pending: tasks.count(user, sql`${isToday} AND status <> ${taskStatus.done}`) } }
    },
  },
})
