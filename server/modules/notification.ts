import { addDays, addMinutes } from '#core/date'
import { type ReminderKind, reminderType } from '#core/notification'
import { type Due, dueWithin } from '#core/reminder'
import { mergeReminderConfig } from '#core/setting'
import { action } from '../actions'
import { sql } from '../database'
import { due } from '../due'
import { id, oneOf, text, whole } from '../fields'
import { Listing } from '../long'
import { newsFor } from '../news'
import { localTime, type Owner, ownerOf } from '../owner'
import { records } from '../records'
import { reminders } from '../reminders'
import { routes } from '../routes'
import { settings } from './setting'

/** Nobody scrolls further. */
const most = 500
const daysKept = 30
const hour = 3_600_000
/** A reminder that is fleeting, and older, was missed. */
const minutesFresh = 5

const readStatus = oneOf(0, 1)
/** They tell of all kinds, the encrypted ones too. */
const notifications = records(
  'notification',
  {
    type: text(50).or('SYSTEM'),
    title: text(500).named('通知标题'),
    content: text(1000).named('通知内容'),
    relatedId: text(50),
    readStatus,
  },
  { encrypted: '通知' },
)

/** Until when the reminders were made, on the clocks of each time zone that the user's devices are in. */
const looks = records('reminderLook', { zone: text(100), until: whole }, { unique: ['zone'], isNote: true })

function spanOf(user: Owner) {
  const last = looks.first(user, { zone: user.zone })
  const { until = user.at } = last ?? looks.find(user, {}, { order: sql`until DESC`, limit: 1 })[0] ?? {}
  if (last) looks.update(user, last.id, { until: user.at })
  else looks.create(user, { zone: user.zone, until: user.at })
  return { after: localTime(Math.max(until, user.at - daysKept * 86_400_000), user.zone), until: user.now }
}

function make(user: Owner, type: ReminderKind, { id: relatedId = '', at, title, content }: Due) {
  const notification = { type, title, content, relatedId: String(relatedId), createTime: at }
  if (!notifications.first(user, notification)) notifications.create(user, notification)
}

/** Makes what has become due since the last look. What is fleeting tells nothing to who isn't there. */
function makeDue(user: Owner, isThere = true) {
  const span = spanOf(user)
  const { reminderConfig, notifyEnabled } = settings.own(user)
  const config = mergeReminderConfig(reminderConfig, notifyEnabled)
  if (!config.globalEnabled) return
  const fresh = addMinutes(user.now, -minutesFresh)
  const all = [...reminders].flatMap(([type, whatIsDue]) => {
    const { setting, isFleeting } = reminderType(type)
    if ((setting && !config[setting]) || (isFleeting && !isThere)) return []
    const its = isFleeting && span.after < fresh ? { ...span, after: fresh } : span
    return dueWithin(whatIsDue(user, its, config), its).map(one => ({ type, one }))
  })
  for (const { type, one } of all.sort((a, b) => (a.one.at < b.one.at ? -1 : 1))) make(user, type, one)
}

/** For who is away, an hour at a time: after a long holiday all of it would be due at once. */
due('reminders', function* ({ db, at }) {
  const away = db.all<{ owner: number; zone: string }>(
    sql`SELECT owner, zone, max(until) AS last FROM reminderLook
      WHERE owner IN (SELECT userId FROM session WHERE refreshEnds > ${at}) GROUP BY owner HAVING last < ${at - hour}`,
  )
  for (const { owner, zone } of away) yield () => makeDue(ownerOf(owner, db, at, zone), false)
})

/** The newest first. What has outlived its days is dropped. */
function kept(user: Owner) {
  const rows = notifications.find(user, {}, { limit: most })
  const first = addDays(user.today, -daysKept)
  for (const { id, createTime } of rows) if (createTime < first) notifications.removeForGood(user, id)
  const { id: last = 0 } = rows[most - 1] ?? {}
  if (last) user.db.run(sql`DELETE FROM notification WHERE owner = ${user.id} AND id < ${last}`)
  return rows.filter(({ createTime }) => createTime >= first)
}

action('show_notification', { message: text(500).named('通知内容').required }, (user, { message }) =>
  notifications.create(user, { type: 'SYSTEM', title: message }),
)

export default routes('/tallora/notification', notifications.writes, {
  'GET /list': {
    query: { type: text(50), status: readStatus.or(null), after: id.or(null), pageNo: whole, pageSize: whole.or(10) },
    run({ user, query: { type, status, after, pageNo, pageSize } }) {
      makeDue(user)
      // asked each minute: what the device has shown isn't read again; without a socket it hears here what else is new
      if (after !== null) {
        const shown = notifications.find(user, sql`id > ${after}`, { limit: most })
        return new Listing({ news: newsFor(user, user.device?.window) }, shown.values())
      }
      const all = kept(user).filter(
        each => (!type || each.type === type) && (status === null || each.readStatus === status),
      )
      const first = (pageNo - 1) * pageSize
      return pageNo > 0 ? { list: all.slice(first, first + pageSize), total: all.length } : all
    },
  },
  'GET /unread': {
    run({ user }) {
      makeDue(user)
      return kept(user).filter(each => !each.readStatus)
    },
  },
  'GET /get': { query: { id }, run: ({ user, query }) => notifications.get(user, query.id) },
  'PUT /mark-read': {
    query: { id },
    run: ({ user, query }) => !!notifications.update(user, query.id, { readStatus: 1 }),
  },
  'PUT /mark-all-read': {
    run({ user }) {
      for (const { id, readStatus } of kept(user)) if (!readStatus) notifications.update(user, id, { readStatus: 1 })
      return true
    },
  },
})
