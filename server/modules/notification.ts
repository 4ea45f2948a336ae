import { addDays, addMinutes } from '#core/date'
import { announce, normalizeNotification, type ReminderKind, reminderType } from '#core/notification'
import { type Due, dueWithin, type Span } from '#core/reminder'
import { isLockOn, mergePrivacyConfig, mergeReminderConfig } from '#core/setting'
import { compareTexts } from '#core/value'
import { localTime } from '#core/zone'
import { action } from '../actions'
import { type Db, sql } from '../database'
import { due } from '../due'
import { id, oneOf, text, whole } from '../fields'
import { Listing } from '../long'
import { noteTold, type Subscriber, subscribe, subscriberOf, subscribers, unsubscribe } from '../member/sessions'
import { newsFor } from '../news'
import { isRecent, type Owner, ownerOf } from '../owner'
import { isPushService, push, pushKeys } from '../push'
import { records } from '../records'
import { refuse } from '../refusal'
import { mostNotices, reminders } from '../reminders'
import { routes } from '../routes'
import { survey } from '../survey'
import { codeOf, report } from '../troubles'
import { noKey } from '../vault'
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
    /** The moment itself, of what was made for somebody: nobody knows on which clock he will read it. */
    madeAt: whole,
  },
  { backup: false, encrypted: '通知', outlivesKey: true },
)

/**
 * Until when the reminders were made, on the clocks of each time zone that the user's devices are in. As long as nothing
 * falls due it is noted twice an hour: each minute, for each phone, would fill the disk.
 */
const looks = records('reminderLook', { zone: text(100), until: whole }, { unique: ['zone'], isNote: true })
/** The same to the minute, since the server's start. */
const lastLooks = new WeakMap<Db, Map<string, number>>()
function lastLooksIn(db: Db) {
  const known = lastLooks.get(db) ?? new Map<string, number>()
  lastLooks.set(db, known)
  return known
}
const clockNameOf = ({ id, zone }: Owner) => `${id} ${zone}`

function spanOf(user: Owner): Span {
  const { db, at, zone, now } = user
  const noted = () => looks.first(user, { zone }) ?? looks.find(user, {}, { order: sql`until DESC`, limit: 1 })[0]
  const last = lastLooksIn(db).get(clockNameOf(user)) ?? noted()?.until ?? at
  // ahead lies what was noted before the clock was put back, within this minute: see below
  const after = last > at ? at - minute : Math.max(last, at - daysKept * 86_400_000)
  // without the key nobody can tell what was made in the very second of the last look
  return { after: localTime(db.vault.hasKey ? after : after + 1000, zone), until: now }
}

function noteLook(user: Owner, hasFound: boolean) {
  const { db, at, zone } = user
  const noted = looks.first(user, { zone })
  if (!noted) looks.create(user, { zone, until: at })
  else if (hasFound || !isRecent(user, noted.until, hour / 2)) looks.update(user, noted.id, { until: at })
  db.after(() => void lastLooksIn(db).set(clockNameOf(user), at))
}

/** Where the clock was put back, looks begin anew from there. */
function followClock({ db, at }: Owner) {
  const known = lastLooksIn(db)
  for (const [name, until] of known) if (until > at) known.set(name, at)
  db.run(sql`UPDATE reminderLook SET until = ${at} WHERE until > ${at}`)
}

interface Look {
  span: Span
  /** What is fleeting tells nothing to who isn't there. */
  isThere: boolean
  /** It is also told what falls due within the next minute. */
  isAhead: boolean
}
/** What has become due since the last look. */
const findDue = survey('reminders', (user: Owner, { span, isThere, isAhead }: Look) => {
  const next = isAhead ? localTime(user.at + minute, user.zone) : span.until
  const { reminderConfig, notifyEnabled } = settings.first(user) ?? {}
  const config = mergeReminderConfig(reminderConfig, notifyEnabled)
  const fresh = addMinutes(user.now, -minutesFresh)
  const found: Found[] = []
  const ahead: number[] = []
  for (const [type, whatIsDue] of config.globalEnabled ? reminders : []) {
    const { setting, isFleeting } = reminderType(type)
    if ((setting && !config[setting]) || (isFleeting && !isThere)) continue
    const its = isFleeting && span.after < fresh ? { ...span, after: fresh } : span
    const dues = unlessLocked(() => whatIsDue(user, { ...its, until: next }, config))
    found.push(...dueWithin(dues, its).map(due => ({ type, due })))
    for (const { at } of dueWithin(dues, { after: span.until, until: next }))
      if (at > span.until) ahead.push(user.at + Date.parse(`${at}Z`) - Date.parse(`${span.until}Z`))
  }
  return { found: found.sort((a, b) => compareTexts(a.due.at, b.due.at)).slice(-mostAtOnce), ahead }
})

/** While the key is missing, what is encrypted reminds of nothing, and all else does. */
function unlessLocked<T>(read: () => readonly T[]) {
  try {
    return read()
  } catch (error) {
    if (codeOf(error) === codeOf(noKey())) return []
    throw error
  }
}

/** Finds what has become due, and gives back what notes it. `again` hears of what falls due within the next minute. */
async function look(user: Owner, { isThere = true, again }: { isThere?: boolean; again?: (at: number) => void } = {}) {
  const { found, ahead } = await findDue(user, { span: spanOf(user), isThere, isAhead: !!again })
  for (const at of ahead) again?.(at)
  return () => {
    noteLook(user, found.length > 0)
    if (found.length) make(user, found)
  }
}

/** Tells somebody something of today, on the clock that he goes by himself, whoever else has the call. */
export function notice(
  { db, at }: Owner,
  userId: number,
  about: { type: ReminderKind; title: string; content: string; relatedId?: string },
) {
  const [look] = looks.find(ownerOf(userId, db, at), {}, { order: sql`until DESC`, limit: 1 })
  notifications.create(ownerOf(userId, db, at, look?.zone), { ...about, madeAt: at })
}

interface Found {
  type: ReminderKind
  due: Due
}
/** Another device may have looked a moment ago. */
function make(user: Owner, found: Found[]) {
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
due('reminders', function* (house) {
  const { db, at } = house
  yield () => followClock(house)
  const away = db.all<{ owner: number; zone: string }>(
    sql`SELECT owner, zone, max(until) AS last FROM reminderLook
      WHERE owner IN (SELECT userId FROM session WHERE refreshEnds > ${at}) GROUP BY owner HAVING last < ${at - hour}`,
  )
  for (const { owner, zone } of away) yield look(ownerOf(owner, db, at, zone), { isThere: false })
})

/** Whoever has a device that listens hears of it at its time, though the app is closed. */
due('messages', function* (house, again) {
  const all = subscribers(house)
  const clocks = new Map(all.map(({ userId, zone }) => [`${userId} ${zone}`, { userId, zone }]))
  for (const { userId, zone } of clocks.values()) yield look(ownerOf(userId, house.db, house.at, zone), { again })
  for (const subscriber of all) yield () => bring(house, subscriber)
})

/** By the addresses of the devices: what is on its way there, and where nobody could be reached. */
const [underWay, unreached] = [new Set<string>(), new Set<string>()]

async function send({ db, ...house }: Owner, subscriber: Subscriber, message: object, minutes = minutesFresh) {
  const { endpoint } = subscriber
  const result = await push(db, subscriber, message, minutes * 60)
  if (result === 'unreached') unreached.add(endpoint)
  else unreached.delete(endpoint)
  if (result === 'gone' && db.isOpen) db.transaction(() => unsubscribe({ db, ...house }, subscriber.id))
  return result
}

/** Sends what the device hasn't been told yet. Until it has arrived it is tried again each minute. */
function bring(house: Owner, subscriber: Subscriber) {
  const { id, userId, zone, told, endpoint } = subscriber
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
      const result = await send(house, subscriber, message, lasts)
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
  if (!user.db.vault.hasKey) throw noKey() // those that are locked aren't gone
  const rows = notifications.find(user, {}, { limit: mostNotices })
  const first = addDays(user.today, -daysKept)
  for (const { id, createTime } of rows) if (createTime < first) notifications.removeForGood(user, id)
  const { id: last = 0 } = rows[mostNotices - 1] ?? {}
  if (last) user.db.run(sql`DELETE FROM notification WHERE owner = ${user.id} AND id < ${last} LIMIT ${mostNotices}`)
  return rows.filter(({ createTime }) => createTime >= first)
}

action('show_notification', { message: text(500).named('通知内容').required }, (user, { message }) =>
  notifications.create(user, { type: 'SYSTEM', title: message }),
)

export default routes('/tallora/notification', notifications.writes, {
  'GET /list': {
    query: { type: text(50), status: readStatus.or(null), after: id.or(null), pageNo: whole, pageSize: whole.or(10) },
    async prepare({ user, house, session, query: { type, status, after, pageNo, pageSize } }) {
      const note = await look(user)
      return () => {
        note()
        // asked each minute: what the device has shown isn't read again; without a socket it hears here what else is new
        if (after !== null) {
          const shown = notifications.find(user, sql`id > ${after}`, { limit: mostNotices })
          const { endpoint = '' } = subscriberOf(house, session) ?? {}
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
    async prepare({ user }) {
      const note = await look(user)
      return () => {
        note()
        return kept(user).filter(each => !each.readStatus)
      }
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
    async prepare({ user, house, session, settings, body: { shown, ...device } }) {
      if (!isPushService(device.endpoint, settings.pushServices)) refuse('服务器不向这个浏览器的推送服务发消息')
      const last = notifications.find(user, {}, { limit: 1 })[0]?.id ?? 0
      const note = await look(user)
      return () => {
        note()
        const known = subscriberOf(house, session)
        // what is still on its way isn't lost when the app starts
        const told = known?.endpoint === device.endpoint ? known.told : (shown ?? last)
        subscribe(house, session, { ...device, zone: user.zone, told })
        return !unreached.has(device.endpoint)
      }
    },
  },
  /** Tries the way to this device. */
  'POST /push-test': {
    body: { title: text(100), text: text(200) },
    keepsNoAnswer: true,
    async prepare({ house, session, body }) {
      const subscriber = subscriberOf(house, session) ?? refuse('这台设备还没有开启推送')
      const result = await send(house, subscriber, body)
      return () => result
    },
  },
})
