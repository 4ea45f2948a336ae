// What the user changed here and the server hasn't taken yet. Each change is an entry of its own in the device's
// storage, under its user: none is rewritten for another, and another window of the app adds and takes out its own.
import { shallowRef } from 'vue'
import { type Change, type DataType, isTempId, type Layer, type QueuedChange, recordOf } from '#core/change'
import type { Fields, Id } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { userChanged } from '@/marlo/seams'
import { lastUser } from '@/marlo/session/session'
import { timeZone } from '@/phone/device'
import { storage } from '@/phone/storage'
import { serverNow } from './clock'
import { getDeviceId } from './device-id'
import { takeOver } from './old-queues'

/** What became known of a kind since its list was last fetched, and when: by a count that rises with each event. */
type News = Layer & { at: number; id?: string }
interface Outbox {
  news: readonly News[]
  /** Waiting and refused changes, oldest first. */
  changes: readonly QueuedChange[]
}

const prefix = (user: Id | null | undefined) => `change:${user ?? ''}:`
const keyOf = ({ userId, id }: QueuedChange) => prefix(userId) + id
/** What the server took stays here until the device's copy of the list has it: after a crash nobody edits an old text. */
const takenKey = (id: string) => `tallora-taken-${id}-cache`

let events = 0
export const moment = () => ++events

let now: Outbox = { news: [], changes: [] }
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

/** Reads what another window of the app left, and forgets what it sent. */
export function catchUp() {
  const mine = prefix(lastUser())
  const known = new Map(now.changes.map(change => [keyOf(change), change]))
  const keys = storage.keys().filter(key => key.startsWith(mine))
  if (keys.length === known.size && keys.every(key => known.has(key))) return
  const all = keys.map(key => {
    const change = known.get(key) ?? (storage.get(key) as QueuedChange)
    // whoever was sending it may be gone: the server knows by its id whether it arrived
    return change.status === 'syncing' && !known.has(key) ? { ...change, status: 'pending' as const } : change
  })
  become({ changes: all.sort((a, b) => a.timestamp - b.timestamp) })
}

function open() {
  const taken = storage.keys().filter(key => key.startsWith('tallora-taken-'))
  now = { news: taken.map(key => storage.get(key) as News).sort((a, b) => a.at - b.at), changes: [] }
  events = now.news.length && now.news.at(-1)!.at
  const user = lastUser()
  if (user !== undefined) takeOver(user, change => storage.set(keyOf(change), change))
  catchUp()
  show()
}
userChanged.join(open)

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

/** As it is stored: another window of the app may have sent it, or learnt the id of its record. */
export const reread = (change: QueuedChange) => storage.get(keyOf(change)) as QueuedChange | undefined

/** Throws when the device is full. */
export function add(...added: QueuedChange[]) {
  for (const change of added) storage.set(keyOf(change), { ...change, status: 'pending' })
  become({ changes: [...now.changes, ...added] })
}

/** Changes some of them, or, answered nothing, drops them. */
export function edit(
  isMeant: (change: QueuedChange) => boolean,
  how: (change: QueuedChange) => QueuedChange | undefined,
) {
  const next = now.changes.flatMap(change => {
    if (!isMeant(change)) return change
    const edited = how(change)
    if (edited) storage.set(keyOf(edited), edited)
    else storage.remove(keyOf(change))
    return edited ?? []
  })
  become({ changes: next })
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

/**
 * The server has it. What names a record that got its id by this names it by that from now on; where none was made,
 * nothing can be done to it either.
 */
export function settle(change: QueuedChange, madeId?: Id, isUrgent = true) {
  const { tempId, dataType, operation, isEvent = false, createdAt, seen } = change
  let rest = now.changes.filter(each => each.id !== change.id)
  if (tempId)
    rest = rest.flatMap(each => {
      if (!tempIdsIn(each).includes(tempId)) return each
      if (!madeId && operation === 'create') return each
      if (!madeId) {
        storage.remove(keyOf(each))
        return []
      }
      const known = withId(each, tempId, madeId)
      storage.set(keyOf(known), { ...known, status: known.status === 'syncing' ? 'pending' : known.status })
      return known
    })
  const isMade = operation === 'create' && madeId
  const data = isMade
    ? { ...change.data, id: madeId, tempId }
    : tempId
      ? withId(change, tempId, madeId ?? '').data
      : change.data
  const more = { ...(tempId && { tempId }), ...(seen !== undefined && { seen }) }
  const taken: News = { id: change.id, dataType, operation, data, isEvent, createdAt, at: moment(), ...more }
  storage.remove(keyOf(change)) // until the others know the id, it may have to be asked for again
  try {
    storage.set(takenKey(change.id), taken)
  } catch {} // a full device does without
  become({ changes: rest, news: [...now.news, taken] }, isUrgent)
}

/** A record was read by itself: what was known of it before is old. */
export function learn(dataType: DataType, record: Fields, askedAt: number) {
  const isSame = (each: News) => each.dataType === dataType && recordOf(each as Change) === String(record.id)
  if (now.news.some(each => isSame(each) && each.operation === 'read' && each.at > askedAt)) return
  const later = now.news.filter(each => !isSame(each) || each.at > askedAt)
  const read: News = { dataType, operation: 'read', data: record, at: askedAt }
  become({ news: [...later, read].sort((a, b) => a.at - b.at) })
}

/** The device's copies of these lists are written. */
export function forgetTaken(dataType: DataType) {
  for (const key of storage.keys().filter(key => key.startsWith('tallora-taken-')))
    if ((storage.get(key) as News).dataType === dataType) storage.remove(key)
}

/** A list was fetched: it holds all that happened before it was asked for. */
export const forget = (dataType: DataType, askedAt: number) =>
  become({ news: now.news.filter(each => each.dataType !== dataType || each.at > askedAt) })

open()
