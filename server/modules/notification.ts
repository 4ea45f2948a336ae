import { addDays, addMinutes, type DateTime } from '#core/date'
import { announce, normalizeNotification, type ReminderKind, reminderType } from '#core/notification'
import { type Due, dueWithin } from '#core/reminder'
import { isLockOn, mergePrivacyConfig, mergeReminderConfig } from '#core/setting'
import { compareTexts, groupBy } from '#core/value'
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
import { Refusal, refuse } from '../refusal'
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
/** What is known since the server's start, and to the minute. */
interface Known {
  until: number
  /** Of kinds that the last look hadn't come to: from when on they are still to be looked at. */
  left: Left
  /** Milliseconds that it took. */
  took: number
}
type Left = Partial<Record<ReminderKind, DateTime>>
const lastLooks = new WeakMap<Db, Map<string, Known>>()
function lastLooksIn(db: Db) {
  const known = lastLooks.get(db) ?? new Map<string, Known>()
  lastLooks.set(db, known)
  return known
}
const clockNameOf = ({ id, zone }: Pick<Owner, 'id' | 'zone'>) => `${id} ${zone}`

function lastLookOf(user: Owner) {
  const { db, at, zone } = user
  const noted = () => looks.first(user, { zone }) ?? looks.find(user, {}, { order: sql`until DESC`, limit: 1 })[0]
  const { until, left = {} } = lastLooksIn(db).get(clockNameOf(user)) ?? { until: noted()?.until }
  const last = until ?? at
  // ahead lies what was noted before the clock was put back, within this minute: see below
  const after = last > at ? at - minute : Math.max(last, at - daysKept * 86_400_000)
  // without the key nobody can tell what was made in the very second of the last look
  return { after: localTime(db.vault.hasKey ? after : after + 1000, zone), left }
}

function noteLook(user: Owner, { found, left, took }: Told) {
  const { db, at, zone } = user
  // what is left isn't known after a restart: then all of it is looked at again
  if (!Object.keys(left).length) {
    const noted = looks.first(user, { zone })
    if (!noted) looks.create(user, { zone, until: at })
    else if (found.length || !isRecent(user, noted.until, hour / 2)) looks.update(user, noted.id, { until: at })
  }
  db.after(() => void lastLooksIn(db).set(clockNameOf(user), { until: at, left, took }))
}

/** Where the clock was put back, looks begin anew from there. */
function followClock({ db, at }: Owner) {
  for (const known of lastLooksIn(db).values()) if (known.until > at) Object.assign(known, { until: at, left: {} })
  db.run(sql`UPDATE reminderLook SET until = ${at} WHERE until > ${at}`)
}

interface Look {
  after: DateTime
  left: Left
  /** What is fleeting tells nothing to who isn't there. */
  isThere: boolean
  /** It is also told what falls due within the next minute. */
  isAhead: boolean
}
interface Told extends Pick<Known, 'left' | 'took'> {
  found: Found[]
  ahead: number[]
}
/** After so many milliseconds a look ends, and the next one goes on from there: others wait. */
const longestLook = 1000

/** What has become due since the last look: what is fresh comes first, then what was missed. */
const findDue = survey('reminders', (user: Owner, { after, left, isThere, isAhead }: Look): Told => {
  const start = performance.now()
  const { now } = user
  const next = isAhead ? localTime(user.at + minute, user.zone) : now
  const { reminderConfig, notifyEnabled } = settings.first(user) ?? {}
  const config = mergeReminderConfig(reminderConfig, notifyEnabled)
  const kinds = [...reminders.keys()].filter(type => {
    const { setting, isFleeting } = reminderType(type)
    return config.globalEnabled && (!setting || config[setting]) && (!isFleeting || isThere)
  })
  const fresh = addMinutes(now, -minutesFresh)
  const spans = kinds
    .map(type => ({ type, after: left[type] ?? after, until: now }))
    .sort((a, b) => compareTexts(a.after, b.after)) // those that had to wait come first
  const missed = spans.filter(({ type, after }) => after < fresh && !reminderType(type).isFleeting)
  const pieces = [
    ...spans.map(span => (span.after < fresh ? { ...span, after: fresh } : span)),
    ...missed.map(span => ({ ...span, until: fresh })),
  ]

  const found: Found[] = []
  const ahead: number[] = []
  let done = 0
  while (done < pieces.length && (!done || performance.now() - start < longestLook)) {
    const { type, ...span } = pieces[done++]!
    // always up to now: of a task that repeats only the last day counts, and that may have been told already
    const dues = unlessLocked(() => reminders.get(type)!(user, { after: span.after, until: next }, config))
    found.push(...dueWithin(dues, span).map(due => ({ type, due })))
    for (const { at } of span.until === now ? dueWithin(dues, { after: now, until: next }) : [])
      if (at > now) ahead.push(user.at + Date.parse(`${at}Z`) - Date.parse(`${now}Z`))
  }
  return {
    found: found.sort((a, b) => compareTexts(a.due.at, b.due.at)).slice(-mostAtOnce),
    ahead,
    left: Object.fromEntries(pieces.slice(done).map(({ type, after }) => [type, after])),
    took: performance.now() - start,
  }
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
  const told = await findDue(user, { ...lastLookOf(user), isThere, isAhead: !!again })
  for (const at of told.ahead) again?.(at)
  return () => {
    noteLook(user, told)
    if (told.found.length) make(user, told.found)
  }
}
/** What is there already is shown, even if nobody can tell what has become due. */
const lookIfPossible = (user: Owner) =>
  look(user).catch(error => {
    if (!(error instanceof Refusal)) report(error, user.db.dataDir, 'reminders')
    return () => {}
  })

/** Tells somebody something of today, on the clock that he goes by himself, whoever else has the call. */
export function notice(
  { db, at }: Owner,
  userId: number,
  about: { type: ReminderKind; title: string; content: string; relatedId?: string },
) {
  const [look] = looks.find(ownerOf(userId, db, at), {}, { order: sql`until DESC`, limit: 1 })
  tell(ownerOf(userId, db, at, look?.zone), { ...about, madeAt: at })
}

/** The last ones take the place of those that nobody scrolls to any more. */
function tell(user: Owner, about: Parameters<typeof notifications.create>[1]) {
  dropOld(user)
  return notifications.create(user, about)
}
/** So many go at once: others wait. */
const few = 200
const dropOld = ({ db, id }: Owner) =>
  db.run(sql`DELETE FROM notification WHERE id IN
    (SELECT id FROM notification WHERE owner = ${id} ORDER BY id DESC LIMIT ${few} OFFSET ${mostNotices})`)

interface Found {
  type: ReminderKind
  due: Due
}
/** Another device may have looked a moment ago. */
function make(user: Owner, found: Found[]) {
  const keyOf = ({ type, title, content, relatedId, createTime }: Parameters<typeof notifications.create>[1]) =>
    JSON.stringify([type, title, content, relatedId, createTime])
  const known = new Set(notifications.find(user, {}, { limit: mostNotices }).map(keyOf))
  for (const { type, due } of found) {
    const { id = '', at, title, content } = due
    const notice = { type, title, content, relatedId: String(id), createTime: at }
    if (!known.has(keyOf(notice))) tell(user, notice)
    known.add(keyOf(notice))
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
  const clocks = groupBy(subscribers(house), ({ userId: id, zone }) => clockNameOf({ id, zone }))
  // nobody waits for somebody whose last look took longer
  const tookFor = (name: string) => lastLooksIn(house.db).get(name)?.took ?? 0
  for (const [, devices] of clocks.sort(([a], [b]) => tookFor(a) - tookFor(b))) {
    const { userId, zone } = devices[0]!
    yield look(ownerOf(userId, house.db, house.at, zone), { again })
    for (const device of devices) yield () => bring(house, device)
  }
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
  dropOld(user)
  return rows.filter(({ createTime }) => createTime >= first)
}

action('show_notification', { message: text(500).named('通知内容').required }, (user, { message }) =>
  tell(user, { type: 'SYSTEM', title: message }),
)

export default routes('/tallora/notification', notifications.writes, {
  'GET /list': {
    query: { type: text(50), status: readStatus.or(null), after: id.or(null), pageNo: whole, pageSize: whole.or(10) },
    async prepare({ user, house, session, query: { type, status, after, pageNo, pageSize } }) {
      const note = await lookIfPossible(user)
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
      const note = await lookIfPossible(user)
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
      const last = notifications.find(user, {}, { limit: mostNotices })
      await steps(last.filter(({ readStatus }) => !readStatus).map(({ id }) => read(id)))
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
      const note = await lookIfPossible(user)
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
