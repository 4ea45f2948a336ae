import { dashboardTexts, widgetSizes, widgetTitleLength } from '#core/dashboard'
import { taskStatus } from '#core/task'
import { sql } from '../database'
import { anything, limited, list, oneOf, record, text, whole } from '../fields'
import { records } from '../records'
import { routes } from '../routes'
import { tasks } from './task'

/** Charts that a user has put together. What they show, the app works out from his records. */
const dashboards = records(
  'dashboard',
  {
    name: limited(dashboardTexts.name).required,
    templateId: text(50),
    widgets: list(
      record({
        id: text(100),
        widgetId: text(50),
        title: text(widgetTitleLength).named('组件名称'),
        size: oneOf(...widgetSizes.map(({ value }) => value)).named('组件大小'),
        position: whole,
        config: anything(1000),
      }),
      100,
    ).named('组件'),
  },
  { offline: true, title: ({ name }) => name },
)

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
