// What the user changed here and the server hasn't taken yet. Each change is an entry of its own in the device's storage,
// under its user: none is rewritten for another, and another window of the app adds and takes out its own.
import { shallowRef } from 'vue'
import { type Change, type DataType, isTempId, type Layer, type QueuedChange, recordOf } from '#core/change'
import { outboxKeys } from '#core/storage-keys'
import { type Fields, type Id, sameId } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { userChanged } from '@/marlo/seams'
import { lastUser, signedInUser } from '@/marlo/session/session'
import { timeZone } from '@/phone/device'
import { type Entry, kept } from '@/phone/kept'
import { serverNow } from './clock'
import { getDeviceId } from './device-id'
import { keep } from './keep'
import { takeOver } from './old-storage'

/**
 * What became known of a kind since its list was last fetched, and when. It stays on the device until the copy of the list
 * has it: a deleted record doesn't return there, and nobody edits an old text.
 */
interface News extends Layer {
  at: number
  id: string
  sent?: QueuedChange
  /** Its record was read since: it is there already. But whether the server still has it, only a list tells. */
  isRead?: boolean
}
interface Outbox {
  news: readonly News[]
  /** Waiting and refused changes, oldest first. */
  changes: readonly QueuedChange[]
}

let owner: Id | undefined
const keyOf = ({ userId, id }: QueuedChange) => outboxKeys(userId ?? '')[0] + id
const newsKey = ({ id }: News) => outboxKeys(owner ?? '')[1] + id

/** Rises with each event; windows share it as far as they share a clock. */
let last = 0
export const moment = () => {
  last = Math.max(last + 1, Date.now())
  return last
}

const nothing: Outbox = { news: [], changes: [] }
let now = nothing
/** What lists show. While a long queue is sent it follows once a second: a page stands on thousands of records. */
export const shown = shallowRef(now)
let timer: ReturnType<typeof setTimeout> | undefined
export function show() {
  if (isHeld()) return
  clearTimeout(timer)
  timer = undefined
  shown.value = now
}
let holders = 0
/** Many changes are being made, which will show together. */
export const isHeld = () => holders > 0
export async function showTogether(job: () => Promise<unknown>) {
  holders++
  try {
    await job()
  } finally {
    holders--
    show()
  }
}
function become(next: Partial<Outbox>, isUrgent = true) {
  now = { ...now, ...next }
  if (isUrgent) show()
  else timer ??= setTimeout(show, 1000)
}

export const changes = () => now.changes

/** What the device holds, and what this window has taken out there. */
const stored = new Set<string>()
const removed = new Set<string>()
async function hasRoomFor(entries: readonly Entry[]) {
  try {
    if (entries.length) await keep(entries)
    return true
  } catch {
    return false
  }
}

let opening: Promise<void> | undefined
function open() {
  owner = lastUser()
  now = shown.value = nothing
  for (const ids of [stored, removed, present]) ids.clear()
  opening = owner === undefined ? Promise.resolve() : read(owner).catch(() => {})
}
async function read(user: Id) {
  await takeOver(user)
  const found = await kept.read(...outboxKeys(user))
  if (user !== owner) return
  const news = [...found].flatMap(([key, value]) => (key.startsWith('news:') ? (value as News) : []))
  last = Math.max(last, ...news.map(({ at }) => at))
  become({ news: [...news, ...now.news].sort((a, b) => a.at - b.at) })
  takeUp(found)
}
/** Resolves when what the device holds of the user is known. */
export function opened() {
  if (owner === undefined && lastUser() !== undefined) open() // the device's first user
  return opening
}
userChanged.join(open)

function takeUp(found: ReadonlyMap<string, unknown>) {
  const known = new Set(now.changes.map(({ id }) => id))
  const added = [...found].flatMap(([key, value]) => {
    const change = value as QueuedChange
    if (!key.startsWith('change:') || known.has(change.id) || removed.has(change.id)) return []
    stored.add(change.id)
    // whoever was sending it may be gone: the server knows by its id whether it arrived
    return { ...change, status: change.status === 'syncing' ? 'pending' : change.status }
  })
  if (added.length) become({ changes: [...now.changes, ...added].sort((a, b) => a.timestamp - b.timestamp) })
}

/** Reads what another window of the app left, and forgets what it sent. */
export const catchUp = () => compare().catch(() => {})
async function compare() {
  await opened()
  const [user, before] = [owner, [...stored]]
  const [mine] = outboxKeys(user ?? '')
  const there = new Set(await kept.keys(mine))
  const known = new Set(now.changes.map(({ id }) => mine + id))
  const hasMore = [...there].some(key => !known.has(key) && !removed.has(key.slice(mine.length)))
  const found = hasMore ? await kept.read(mine) : undefined
  if (user !== owner) return
  const sent = new Set(before.filter(id => stored.has(id) && !there.has(mine + id)))
  if (now.changes.some(({ id }) => sent.has(id))) become({ changes: now.changes.filter(({ id }) => !sent.has(id)) })
  for (const id of sent) stored.delete(id)
  if (found) takeUp(found)
}

/** The later of two changes has the later time, wherever the device's clock was put between them. */
let lastTime = 0
export function build(change: Change & Partial<QueuedChange>): QueuedChange {
  const before = Math.max(lastTime, now.changes.at(-1)?.timestamp ?? 0)
  lastTime = Math.max(serverNow(), before + 0.001) // less than a millisecond: many at once don't run ahead of the clock
  return {
    id: newId('change_'),
    userId: lastUser() ?? null,
    timestamp: lastTime,
    timeZone: timeZone(),
    deviceId: getDeviceId(),
    status: 'pending',
    attempts: 0,
    createdAt: new Date().toISOString(),
    ...change,
  }
}

/** They show at once. Answers when the device has them, or whether it is too full for that. */
export async function add(...added: QueuedChange[]) {
  become({ changes: [...now.changes, ...added] })
  const hasRoom = await hasRoomFor(added.map(change => [keyOf(change), { ...change, status: 'pending' }]))
  if (hasRoom) for (const { id } of added) stored.add(id)
  return hasRoom
}

/** Changes some of them, or, answered nothing, drops them. Answers like `add`. */
export function edit(
  isMeant: (change: QueuedChange) => boolean,
  how: (change: QueuedChange) => QueuedChange | undefined,
) {
  const entries: Entry[] = []
  const next = now.changes.flatMap(change => {
    if (!isMeant(change)) return change
    const edited = how(change)
    entries.push([keyOf(change), edited])
    if (!edited) removed.add(change.id)
    return edited ?? []
  })
  become({ changes: next })
  return hasRoomFor(entries)
}

/** On its first way a change isn't told to be waiting; whatever stops that way, it is from then on. */
export function wait(isMeant: (change: QueuedChange) => boolean) {
  const isHalted = (each: QueuedChange) => each.status === 'syncing' && isMeant(each)
  if (now.changes.some(isHalted))
    become({ changes: now.changes.map(each => (isHalted(each) ? { ...each, status: 'pending' } : each)) })
}

/** The ids of records still to be made that a change names, its own record's among them; not what it makes itself. */
export const tempIdsIn = ({ data, tempId }: Change) =>
  Object.values(data)
    .flat()
    .filter(isTempId)
    .filter(id => id !== tempId)
const renamed = (value: unknown, from: string, to: Id): unknown =>
  Array.isArray(value) ? value.map(each => renamed(each, from, to)) : value === from ? to : value

export const withId = (change: QueuedChange, tempId: string, id: Id): QueuedChange => {
  const data = Object.entries(change.data).map(([name, value]) => [name, renamed(value, tempId, id)])
  return { ...change, data: Object.fromEntries(data) }
}

/** By which ids records go that were called otherwise here: made, or found to be the same as another device's. */
const present = new Map<string, Id>()
const callOf = (dataType: DataType, id: unknown) => (isTempId(id) ? id : `${dataType} ${id}`)
export const presentId = (dataType: DataType, id: unknown) => present.get(callOf(dataType, id))

/**
 * The server has it. What names a record that got its id by this names it by that from now on; where none was made,
 * nothing can be done to it either.
 */
export function settle(change: QueuedChange, madeId?: Id, { isUrgent = true, isTaken = true } = {}) {
  const { tempId, dataType, operation, isEvent = false, createdAt, seen } = change
  const entries: Entry[] = []
  const leave = (each: QueuedChange) => {
    removed.add(each.id)
    stored.delete(each.id)
    entries.push([keyOf(each), undefined])
  }
  let rest = now.changes.filter(each => each.id !== change.id)
  let { news } = now
  const former = operation === 'create' ? change.data.id : undefined
  if (madeId && tempId) present.set(tempId, madeId)
  if (madeId && former && !sameId(former, madeId)) {
    present.set(callOf(dataType, former), madeId)
    const isIts = (each: Layer) => each.dataType === dataType && sameId(each.data.id, former)
    const named = <T extends Layer>(each: T): T => ({ ...each, data: { ...each.data, id: madeId } })
    rest = rest.map(each => {
      if (!isIts(each)) return each
      const known = named(each)
      entries.push([keyOf(known), { ...known, status: known.status === 'syncing' ? 'pending' : known.status }])
      return known
    })
    news = news.map(each => {
      if (!isIts(each)) return each
      const known = { ...named(each), ...(each.sent && { sent: named(each.sent) }) }
      entries.push([newsKey(known), known])
      return known
    })
  }
  if (tempId)
    rest = rest.flatMap(each => {
      if (!tempIdsIn(each).includes(tempId)) return each
      if (!madeId && operation === 'create') return each
      if (!madeId) {
        leave(each)
        return []
      }
      const known = withId(each, tempId, madeId)
      entries.push([keyOf(known), { ...known, status: known.status === 'syncing' ? 'pending' : known.status }])
      return known
    })
  const isMade = operation === 'create' && madeId
  const data = isMade
    ? { ...change.data, id: madeId, tempId }
    : tempId
      ? withId(change, tempId, madeId ?? '').data
      : change.data
  const more = { ...(tempId && { tempId }), ...(seen !== undefined && { seen }) }
  const sent = isTaken && { sent: { ...change, ...(isMade && { data: { ...change.data, id: madeId } }) } }
  const taken = { id: change.id, dataType, operation, data, isEvent, createdAt, at: moment(), ...sent, ...more }
  leave(change)
  if (signedInUser() !== undefined) entries.push([newsKey(taken), taken]) // who has signed out leaves no texts here
  void hasRoomFor(entries)
  become({ changes: rest, news: [...news, taken] }, isUrgent)
}

/** A record was read by itself: what was known of it before is old. */
export function learn(dataType: DataType, record: Fields, askedAt: number) {
  const isSame = (each: News) => each.dataType === dataType && recordOf(each as Change) === String(record.id)
  if (now.news.some(each => isSame(each) && each.operation === 'read' && each.at > askedAt)) return
  const old = now.news.filter(each => isSame(each) && each.at <= askedAt)
  const read: News = { id: newId('read_'), dataType, operation: 'read', data: record, at: askedAt }
  const taken = old.flatMap(each => (each.sent ? { ...each, isRead: true } : []))
  const kept = new Set(taken.map(({ id }) => id))
  const gone = old.filter(({ id }) => !kept.has(id))
  const entries = [
    ...gone.map((each): Entry => [newsKey(each), undefined]),
    ...[...taken, read].map((each): Entry => [newsKey(each), each]),
  ]
  void hasRoomFor(entries)
  const news = [...now.news.filter(each => !old.includes(each)), ...taken, read]
  become({ news: news.sort((a, b) => a.at - b.at) })
}

const losses = new Map<DataType, number>()
/** How often the server may have lost something of this kind, as far as the device has heard. */
export const lossesOf = (dataType: DataType) => losses.get(dataType) ?? 0

/**
 * The server was started anew, perhaps from an older copy: what it had taken of a kind is sent once more, in its place
 * among the rest. It counts once all the same.
 */
export function sendAgain(dataType: DataType) {
  losses.set(dataType, lossesOf(dataType) + 1)
  const taken = now.news.filter(each => each.dataType === dataType && each.sent)
  if (!taken.length) return
  const again = taken.map(({ sent }): QueuedChange => ({ ...sent!, status: 'pending', isAgain: true }))
  for (const { id } of again) removed.delete(id)
  const entries = [...taken.map((each): Entry => [newsKey(each), undefined]), ...again.map(each => [keyOf(each), each])]
  void hasRoomFor(entries as Entry[]).then(hasRoom => {
    if (hasRoom) for (const { id } of again) stored.add(id)
  })
  const changes = [...now.changes, ...again].sort((a, b) => a.timestamp - b.timestamp)
  become({ changes, news: now.news.filter(each => !taken.includes(each)) })
}

/** A list was fetched: it holds all that happened before it was asked for. Answers which keys its copy makes needless. */
export function forget(dataType: DataType, askedAt: number) {
  const old = now.news.filter(each => each.dataType === dataType && each.at <= askedAt)
  become({ news: now.news.filter(each => !old.includes(each)) })
  return old.map(newsKey)
}

open()
