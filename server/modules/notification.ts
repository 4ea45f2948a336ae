import { addDays, addMinutes } from '#core/date'
import { type ReminderKind, reminderType } from '#core/notification'
import { type Due, dueWithin } from '#core/reminder'
import { mergeReminderConfig } from '#core/setting'
import { compareTexts } from '#core/value'
import { action } from '../actions'
import { sql } from '../database'
import { due } from '../due'
import { id, oneOf, text, whole } from '../fields'
import { Listing } from '../long'
import { newsFor } from '../news'
import { localTime, type Owner, ownerOf } from '../owner'
import { records } from '../records'
import { mostNotices, reminders } from '../reminders'
import { routes } from '../routes'
import { settings } from './setting'

const daysKept = 30
/** Whoever comes back from a long holiday gets the last ones. */
const mostAtOnce = 200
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
  const last = looks.first(user, { zone: user.zone }) ?? looks.find(user, {}, { order: sql`until DESC`, limit: 1 })[0]
  const after = Math.max(last?.until ?? user.at, user.at - daysKept * 86_400_000)
  return { after: localTime(after, user.zone), until: user.now }
}

/**
 * The steps that make what has become due since the last look, one kind of reminder after the other. What is fleeting tells
 * nothing to who isn't there.
 */
function* look(user: Owner, isThere = true) {
  const span = spanOf(user)
  const { reminderConfig, notifyEnabled } = settings.own(user)
  const config = mergeReminderConfig(reminderConfig, notifyEnabled)
  const fresh = addMinutes(user.now, -minutesFresh)
  let found: { type: ReminderKind; due: Due }[] = []
  for (const [type, whatIsDue] of config.globalEnabled ? reminders : []) {
    const { setting, isFleeting } = reminderType(type)
    if ((setting && !config[setting]) || (isFleeting && !isThere)) continue
    const its = isFleeting && span.after < fresh ? { ...span, after: fresh } : span
    yield () => {
      found = [...found, ...dueWithin(whatIsDue(user, its, config), its).map(due => ({ type, due }))]
    }
  }
  yield () => {
    const last = looks.first(user, { zone: user.zone })
    if (last) looks.update(user, last.id, { until: user.at })
    else looks.create(user, { zone: user.zone, until: user.at })
    if (found.length) make(user, found.sort((a, b) => compareTexts(a.due.at, b.due.at)).slice(-mostAtOnce))
  }
}

/** Another device may have looked a moment ago. */
function make(user: Owner, found: { type: ReminderKind; due: Due }[]) {
  const keyOf = ({ type, title, content, relatedId, createTime }: Parameters<typeof notifications.create>[1]) =>
    JSON.stringify([type, title, content, relatedId, createTime])
  const known = new Set(notifications.find(user, {}, { limit: mostAtOnce }).map(keyOf))
  for (const { type, due } of found) {
    const { id = '', at, title, content } = due
    const notice = { type, title, content, relatedId: String(id), createTime: at }
    if (!known.has(keyOf(notice))) notifications.create(user, notice)
  }
}

/** For who is away, an hour at a time: after a long holiday all of it would be due at once. */
due('reminders', function* ({ db, at }) {
  const away = db.all<{ owner: number; zone: string }>(
    sql`SELECT owner, zone, max(until) AS last FROM reminderLook
      WHERE owner IN (SELECT userId FROM session WHERE refreshEnds > ${at}) GROUP BY owner HAVING last < ${at - hour}`,
  )
  for (const { owner, zone } of away) yield* look(ownerOf(owner, db, at, zone), false)
})

/** The newest first. What has outlived its days is dropped. */
function kept(user: Owner) {
  const rows = notifications.find(user, {}, { limit: mostNotices })
  const first = addDays(user.today, -daysKept)
  for (const { id, createTime } of rows) if (createTime < first) notifications.removeForGood(user, id)
  const { id: last = 0 } = rows[mostNotices - 1] ?? {}
  if (last) user.db.run(sql`DELETE FROM notification WHERE owner = ${user.id} AND id < ${last}`)
  return rows.filter(({ createTime }) => createTime >= first)
}

action('show_notification', { message: text(500).named('通知内容').required }, (user, { message }) =>
  notifications.create(user, { type: 'SYSTEM', title: message }),
)

export default routes('/tallora/notification', notifications.writes, {
  'GET /list': {
    query: { type: text(50), status: readStatus.or(null), after: id.or(null), pageNo: whole, pageSize: whole.or(10) },
    async prepare({ user, query: { type, status, after, pageNo, pageSize }, steps }) {
      await steps(look(user))
      return () => {
        // asked each minute: what the device has shown isn't read again; without a socket it hears here what else is new
        if (after !== null) {
          const shown = notifications.find(user, sql`id > ${after}`, { limit: mostNotices })
          return new Listing({ news: newsFor(user, user.device?.window) }, shown.values())
        }
        const all = kept(user).filter(
          each => (!type || each.type === type) && (status === null || each.readStatus === status),
        )
        const first = (pageNo - 1) * pageSize
        return pageNo > 0 ? { list: all.slice(first, first + pageSize), total: all.length } : all
      }
    },
  },
  'GET /unread': {
    async prepare({ user, steps }) {
      await steps(look(user))
      return () => kept(user).filter(each => !each.readStatus)
    },
  },
  'GET /get': { query: { id }, run: ({ user, query }) => notifications.get(user, query.id) },
  'PUT /mark-read': {
    query: { id },
    run: ({ user, query }) => !!notifications.update(user, query.id, { readStatus: 1 }),
  },
  'PUT /mark-all-read': {
    async prepare({ user, steps }) {
      const read = (id: number) => () => notifications.update(user, id, { readStatus: 1 })
      await steps(notifications.find(user, { readStatus: 0 }, { limit: mostNotices }).map(({ id }) => read(id)))
      return () => true
    },
  },
})
