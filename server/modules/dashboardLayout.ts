/*
 * Keeps the arrangement of a user's dashboard as a single record that is read and overwritten
 * whole.
 */
import { flag, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const layouts = records(
  'dashboardLayout',
  {
    layoutName: text(50).or('default').named('布局名称'),
    widgetsConfig: text(5000).named('布局').json,
    isDefault: flag.or(true),
  },
  { backup: false },
)

/** One a user; who has arranged nothing has none. */
export default routes('/tallora/dashboard-layout', {
  'GET /get': { run: ({ user }) => layouts.first(user) },
  'PUT /save': {
    body: layouts.sent,
    // `own` supplies the id to update, so a first save works too.
    run: ({ user, body }) => layouts.device.update(user, layouts.own(user).id, body),
  },
})
