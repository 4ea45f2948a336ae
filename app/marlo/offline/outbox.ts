// What the user changed here and the server hasn't taken yet. Each change is an entry of its own in the device's storage,
// under its user: none is rewritten for another, and another window of the app adds and takes out its own.
import { shallowRef } from 'vue'
import type { Change, Layer, QueuedChange } from '#core/change'
import { outboxKeys } from '#core/storage-keys'
import type { Id } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { userChanged } from '@/marlo/seams'
import { lastUser, signedInUser } from '@/marlo/session/session'
import { timeZone } from '@/phone/device'
import { type Entry, kept } from '@/phone/kept'
import { serverNow } from './clock'
import { getDeviceId } from './device-id'
import { takeDrafts } from './forms'
import { keep } from './keep'
import { takeOver } from './old-storage'

/**
 * What this device has learnt of a kind since its list was last fetched, and when: mostly that the server has taken
 * what was done here. What others did comes with the list. It stays on the device until the copy of the list has it: or
 * a deleted record would return there, and an old text be edited.
 */
export interface Learnt extends Layer {
  at: number
  id: string
  /** The change that the server has taken, as it was sent. */
  sent?: QueuedChange
  /** Its record was read by itself since: lists show that. This stays to be sent again, should the server have lost it. */
  isRead?: boolean
}
interface Outbox {
  learnt: readonly Learnt[]
  /** Waiting and refused changes, oldest first. */
  changes: readonly QueuedChange[]
}

let owner: Id | undefined
/** Where a change that waits stands on the device, and where what was learnt does: that begins with `news:`. */
export const keyOf = ({ userId, id }: QueuedChange) => outboxKeys(userId ?? '')[0] + id
export const learntKey = ({ id }: Learnt) => outboxKeys(owner ?? '')[1] + id

/** When the last change was made, also one that the server has by now, and that no list has told of yet. */
let lastTime = 0
let lastStamp = 0
/** A later one is higher, whatever the clock says: a list holds all that was learnt before it was asked for. */
export const stamp = () => {
  lastStamp = Math.max(lastStamp + 1, Date.now())
  return lastStamp
}

const nothing: Outbox = { learnt: [], changes: [] }
let now = nothing
/** The outbox as lists show it. While a long queue is sent it follows once a second: a page stands on thousands of records. */
export const shown = shallowRef(now)
let timer: ReturnType<typeof setTimeout> | undefined
export function show() {
  if (isBatch()) return
  clearTimeout(timer)
  timer = undefined
  shown.value = now
}
let batches = 0
/** Many changes are being made, which will show together. */
export const isBatch = () => batches > 0
export async function showTogether(job: () => Promise<unknown>) {
  batches++
  try {
    await job()
  } finally {
    batches--
    show()
  }
}
/** Everything that happens to the outbox ends here. What isn't urgent shows within a second. */
export function become(next: Partial<Outbox>, isUrgent = true) {
  now = { ...now, ...next }
  if (isUrgent) show()
  else timer ??= setTimeout(show, 1000)
}

export const changes = () => now.changes
export const learnt = () => now.learnt

/** Changes that stand on the device, and those that this window took out there: another one may write them down again. */
const stored = new Set<string>()
const removed = new Set<string>()
/** Writes to the device. Answers whether there was room. */
export async function writeDown(entries: readonly Entry[]) {
  try {
    if (entries.length) await keep(entries)
    return true
  } catch {
    return false
  }
}

let opening: Promise<void> | undefined
/** Without a session nothing is read: what waits would show on pages, for whoever holds the phone. */
function open() {
  owner = signedInUser()
  now = shown.value = nothing
  stored.clear()
  removed.clear()
  opening = owner === undefined ? Promise.resolve() : read(owner).catch(() => {})
}
async function read(user: Id) {
  await takeOver(user)
  const found = await kept.read(...outboxKeys(user))
  if (user !== owner) return
  const learnt = [...found].flatMap(([key, value]) => (key.startsWith('news:') ? (value as Learnt) : []))
  lastStamp = Math.max(lastStamp, ...learnt.map(({ at }) => at))
  lastTime = Math.max(lastTime, ...learnt.map(({ sent }) => sent?.timestamp ?? 0))
  become({ learnt: [...learnt, ...now.learnt].sort((a, b) => a.at - b.at) })
  takeUp(found)
}
/** Resolves when what the device holds of the user is known. */
export function opened() {
  if (owner === undefined && signedInUser() !== undefined) open() // he has just signed in
  return opening
}
userChanged.join(open)

/** The window that was sending it may be closed by now: it is sent again, and the server knows by its id if it has it. */
const unsent = (change: QueuedChange): QueuedChange =>
  change.status === 'syncing' ? { ...change, status: 'pending' } : change

/** Adds what the device holds and this window doesn't know yet. */
function takeUp(found: ReadonlyMap<string, unknown>) {
  const known = new Set(now.changes.map(({ id }) => id))
  const added = [...found].flatMap(([key, value]) => {
    const change = value as QueuedChange
    if (!key.startsWith('change:') || known.has(change.id) || removed.has(change.id)) return []
    stored.add(change.id)
    return unsent(change)
  })
  if (added.length) become({ changes: [...now.changes, ...added].sort((a, b) => a.timestamp - b.timestamp) })
}

/** Reads what another window of the app left, and forgets what it sent. */
export const catchUp = () => compare().catch(() => {})
async function compare() {
  await opened()
  const [user, before] = [owner, [...stored]]
  const [prefix] = outboxKeys(user ?? '')
  const there = new Set(await kept.keys(prefix))
  const known = new Set(now.changes.map(({ id }) => prefix + id))
  const hasMore = [...there].some(key => !known.has(key) && !removed.has(key.slice(prefix.length)))
  const found = hasMore ? await kept.read(prefix) : undefined
  if (user !== owner) return
  // what stood there before and was taken out, but not by this window
  const sent = new Set(before.filter(id => stored.has(id) && !there.has(prefix + id)))
  if (now.changes.some(({ id }) => sent.has(id))) become({ changes: now.changes.filter(({ id }) => !sent.has(id)) })
  for (const id of sent) stored.delete(id)
  if (found) takeUp(found)
}

/** Makes a change whole. It is later than all before it, even if the device's clock was put back in between. */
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

/** Brings changes into the queue: they show at once. Answers, when that is known, whether the device had room for them. */
export function add(...added: QueuedChange[]) {
  become({ changes: [...now.changes, ...added] })
  return store(added, added.flatMap(takeDrafts))
}

/** What the server had taken, and has lost since, waits once more: in its old place among the rest. */
export function putBack(lost: readonly QueuedChange[], more: readonly Entry[]) {
  for (const { id } of lost) removed.delete(id)
  become({ changes: [...now.changes, ...lost].sort((a, b) => a.timestamp - b.timestamp) })
  return store(lost, more)
}

async function store(added: readonly QueuedChange[], more: readonly Entry[]) {
  const entries = added.map((change): Entry => [keyOf(change), { ...change, status: 'pending' }])
  const hasRoom = await writeDown([...entries, ...more])
  if (hasRoom) for (const { id } of added) stored.add(id)
  return hasRoom
}

/**
 * Changes some of them, or drops those for which `how` answers nothing. `more` is written in the same step. Answers, as
 * `add` does, whether there was room.
 */
export function edit(
  isMeant: (change: QueuedChange) => boolean,
  how: (change: QueuedChange) => QueuedChange | undefined,
  more: readonly Entry[] = [],
) {
  const { changes, entries } = edited(change => (isMeant(change) ? how(change) : change))
  become({ changes })
  return writeDown([...more, ...entries])
}

/** What waits when `how` has changed it, or dropped it by answering nothing, and what has to be written down for it. */
export function edited(how: (change: QueuedChange) => QueuedChange | undefined) {
  const changes: QueuedChange[] = []
  const entries: Entry[] = []
  for (const change of now.changes) {
    const next = how(change)
    if (next) changes.push(next)
    if (next !== change) entries.push(next ? [keyOf(next), unsent(next)] : takenOut(change))
  }
  return { changes, entries }
}
/** What has to be written down when a change waits no more. */
export function takenOut(change: QueuedChange): Entry {
  removed.add(change.id)
  stored.delete(change.id)
  return [keyOf(change), undefined]
}

/** Nobody waits for the first try of these changes any more: from now on pages say that they wait. */
export function markWaiting(isMeant: (change: QueuedChange) => boolean) {
  const isFirstTry = (each: QueuedChange) => each.status === 'syncing' && isMeant(each)
  if (now.changes.some(isFirstTry))
    become({ changes: now.changes.map(each => (isFirstTry(each) ? { ...each, status: 'pending' } : each)) })
}

open()
