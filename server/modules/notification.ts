import { addDays, addMinutes } from '#core/date'
import { announce, normalizeNotification, type ReminderKind, reminderType } from '#core/notification'
import { type Due, dueWithin } from '#core/reminder'
import { isLockOn, mergePrivacyConfig, mergeReminderConfig } from '#core/setting'
import { compareTexts } from '#core/value'
import { action } from '../actions'
import { sql } from '../database'
import { due } from '../due'
import { id, oneOf, text, whole } from '../fields'
import { Listing } from '../long'
import { type Listener, listen, listenerOf, listeners, noteTold, stopListening } from '../member/sessions'
import { newsFor } from '../news'
import { localTime, type Owner, ownerOf } from '../owner'
import { isPushService, push, pushKeys } from '../push'
import { records } from '../records'
import { refuse } from '../refusal'
import { mostNotices, reminders } from '../reminders'
import { routes } from '../routes'
import { report } from '../troubles'
import { settings } from './setting'

const daysKept = 30
/** Whoever comes back from a long holiday gets the last ones. */
const mostAtOnce = 200
const minute = 60_000
const hour = 60 * minute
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
 * nothing to who isn't there. `again` hears of what falls due within the next minute.
 */
function* look(user: Owner, { isThere = true, again }: { isThere?: boolean; again?: (at: number) => void } = {}) {
  const span = spanOf(user)
  const next = again ? localTime(user.at + minute, user.zone) : span.until
  const { reminderConfig, notifyEnabled } = settings.own(user)
  const config = mergeReminderConfig(reminderConfig, notifyEnabled)
  const fresh = addMinutes(user.now, -minutesFresh)
  let found: { type: ReminderKind; due: Due }[] = []
  for (const [type, whatIsDue] of config.globalEnabled ? reminders : []) {
    const { setting, isFleeting } = reminderType(type)
    if ((setting && !config[setting]) || (isFleeting && !isThere)) continue
    const its = isFleeting && span.after < fresh ? { ...span, after: fresh } : span
    yield () => {
      const dues = whatIsDue(user, { ...its, until: next }, config)
      found = [...found, ...dueWithin(dues, its).map(due => ({ type, due }))]
      for (const { at } of dueWithin(dues, { after: span.until, until: next }))
        if (at > span.until) again?.(user.at + Date.parse(`${at}Z`) - Date.parse(`${span.until}Z`))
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
  for (const { owner, zone } of away) yield* look(ownerOf(owner, db, at, zone), { isThere: false })
})

/** Whoever has a device that listens hears of it at its time, though the app is closed. */
due('messages', function* (house, again) {
  const all = listeners(house)
  const clocks = new Map(all.map(({ userId, zone }) => [`${userId} ${zone}`, { userId, zone }]))
  for (const { userId, zone } of clocks.values()) yield* look(ownerOf(userId, house.db, house.at, zone), { again })
  for (const listener of all) yield () => bring(house, listener)
})

/** By the addresses of the devices: what is on its way there, and where nobody could be reached. */
const [underWay, unreached] = [new Set<string>(), new Set<string>()]

async function send({ db, ...house }: Owner, listener: Listener, message: object, minutes = minutesFresh) {
  const { endpoint } = listener
  const result = await push(db, listener, message, minutes * 60)
  if (result === 'unreached') unreached.add(endpoint)
  else unreached.delete(endpoint)
  if (result === 'gone' && db.isOpen) db.transaction(() => stopListening({ db, ...house }, listener.id))
  return result
}

/** Sends what the device hasn't been told yet. Until it has arrived it is tried again each minute. */
function bring(house: Owner, listener: Listener) {
  const { id, userId, zone, told, endpoint } = listener
  const user = ownerOf(userId, house.db, house.at, zone)
  const [last, ...others] = notifications.find(user, sql`id > ${told}`, { limit: mostAtOnce })
  if (!last || underWay.has(endpoint)) return
  const unread = [last, ...others].filter(({ readStatus }) => !readStatus)
  const { reminderConfig, notifyEnabled, privacyConfig, privacyMode } = settings.own(user)
  const { globalEnabled, dndEnabled, showDetail, reminderSound } = mergeReminderConfig(reminderConfig, notifyEnabled)
  if (!unread.length || !globalEnabled || dndEnabled) return noteTold(house, id, last.id)
  const isOpen = showDetail && !isLockOn(mergePrivacyConfig(privacyConfig, privacyMode))
  const message = { ...announce(unread.map(normalizeNotification), isOpen), isSilent: reminderSound === 'silent' }
  const lasts = unread.every(({ type }) => reminderType(type).isFleeting) ? minutesFresh : 1440
  underWay.add(endpoint)
  house.db.after(async () => {
    try {
      const result = await send(house, listener, message, lasts)
      if (result !== 'unreached' && house.db.isOpen) house.db.transaction(() => noteTold(house, id, last.id))
    } catch (error) {
      report(error, house.db.dataDir, 'messages') // a full disk, say
    } finally {
      underWay.delete(endpoint)
    }
  })
}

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
    async prepare({ user, house, session, query: { type, status, after, pageNo, pageSize }, steps }) {
      await steps(look(user))
      return () => {
        // asked each minute: what the device has shown isn't read again; without a socket it hears here what else is new
        if (after !== null) {
          const shown = notifications.find(user, sql`id > ${after}`, { limit: mostNotices })
          const { endpoint = '' } = listenerOf(house, session) ?? {}
          const isListening = endpoint !== '' && !unreached.has(endpoint)
          return new Listing({ news: newsFor(user, user.device?.window), isListening }, shown.values())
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

  /** The key by which a browser knows this server. */
  'GET /push-key': { run: ({ user }) => pushKeys(user.db).publicKey },
  /** This device listens from now on, as long as it is signed in. Answers whether its service can be reached. */
  'PUT /listen': {
    body: {
      endpoint: text(1000).required,
      p256dh: text(100).required,
      auth: text(50).required,
      site: text(200).required,
      /** The last notification that it has shown by itself. */
      shown: id.or(null),
    },
    async prepare({ user, house, session, settings, steps, body: { shown, ...device } }) {
      if (!isPushService(device.endpoint, settings.pushServices)) refuse('服务器不向这个浏览器的推送服务发消息')
      const last = notifications.find(user, {}, { limit: 1 })[0]?.id ?? 0
      await steps(look(user))
      return () => {
        const known = listenerOf(house, session)
        // what is still on its way isn't lost when the app starts
        const told = known?.endpoint === device.endpoint ? known.told : (shown ?? last)
        listen(house, session, { ...device, zone: user.zone, told })
        return !unreached.has(device.endpoint)
      }
    },
  },
  /** Tries the way to this device. */
  'POST /push-test': {
    body: { title: text(100), text: text(200) },
    keepsNoAnswer: true,
    async prepare({ house, session, body }) {
      const listener = listenerOf(house, session) ?? refuse('这台设备还没有开启推送')
      const result = await send(house, listener, body)
      return () => result
    },
  },
})
