import { flag, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const layouts = records('dashboardLayout', {
  layoutName: text(50).or('default').named('布局名称'),
  // JSON, as the app writes it
  widgetsConfig: text(5000).named('布局'),
  isDefault: flag.or(true),
})

/** One a user; who has arranged nothing has none. */
export default routes('/tallora/dashboard-layout', {
  'GET /get': { run: ({ user }) => layouts.first(user) },
  'PUT /save': {
    body: layouts.sent,
    run: ({ user, body }) => !!layouts.update(user, layouts.own(user).id, body),
  },
})
