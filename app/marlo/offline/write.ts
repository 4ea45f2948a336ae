// What the user does now goes to the server at once, if it can be had.
import type { Change, QueuedChange } from '#core/change'
import { complaintAbout } from '#core/limits'
import type { Envelope } from '#core/value'
import { AppConfig } from '@/marlo/config'
import { changesWait } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { signedInUser } from '@/marlo/session/session'
import { useSyncStore } from '@/marlo/store/sync'
import { timeZone } from '@/phone/device'
import { drawn } from '@/phone/drawn'
import { toast } from '@/phone/feedback'
import { deliver, isAnswered, withIds } from './delivery'
import { due, hurry, keepBusy } from './due'
import { takeDrafts } from './forms'
import { recordKeyOf, tempIdsIn } from './ids'
import { kinds } from './kinds'
import { isOffline } from './network'
import { isAhead } from './order'
import * as outbox from './outbox'
import { drop, finish, keepRefused, mend, type Outcome } from './verdicts'

/** Writes whose callers wait for the outcome: the queue leaves them alone. */
export const attended = new Set<string>()

/**
 * Writes many records, thousands if need be: all of them show it together, and the queue sends them while the user goes
 * on. Answers how many were written.
 */
export async function writeAll<Item>(items: readonly Item[], writeOne: (item: Item) => Promise<unknown>) {
  const outcomes: Promise<unknown>[] = []
  await outbox.showTogether(async () => {
    let since = performance.now()
    for (const item of items) {
      outcomes.push(writeOne(item))
      if (performance.now() - since < 50) continue
      await new Promise(done => setTimeout(done)) // no frame waits for all of them
      since = performance.now()
    }
  })
  changesWait.run()
  return (await Promise.all(outcomes)).filter(Boolean).length
}

/** Why the server would refuse it: known before the user hears that it is saved. Events hold no fields of a record. */
export const complaintOf = ({ dataType, operation, data, isEvent }: Change) =>
  isEvent || operation === 'delete' ? undefined : complaintAbout(dataType, data, operation === 'create', timeZone())

/** Shows a change at once, and sends it. Answers what became of it or, on a slow line, that it waits. */
export async function write(change: Change & Partial<QueuedChange>): Promise<Outcome> {
  if (followUser()) return { state: 'refused' } // someone else has signed in, through another window
  const complaint = complaintOf(change)
  if (complaint) {
    toast(complaint)
    return { state: 'refused' }
  }
  const queued = outbox.build({ ...change, status: 'syncing' })
  if (signedInUser() === undefined) return sendSignedOut(queued)
  const refused = refusedBefore(queued)
  if (refused) {
    const kept = joinRefused(queued, refused)
    if (goesWithRefused(queued, refused)) {
      await kept
      return { state: 'queued' }
    }
  }
  const isBatch = outbox.isBatch()
  const kept = outbox.add(queued)
  const canWait = (isBatch || hasToWait(queued)) && (await kept) // what the device has no room for can't
  if (!canWait) return sendNow(queued, kept)
  if (isBatch) return { state: 'queued' } // `writeAll` wakes the queue for all of them
  hurry()
  changesWait.run()
  return leaveToQueue(queued)
}

/** The call asks to sign in, and goes on then. */
async function sendSignedOut(change: QueuedChange): Promise<Outcome> {
  const reply = await deliver(change, {})
  return isAnswered(reply) && reply.code === 0 ? { state: 'saved', data: reply.data } : { state: 'refused' }
}

/** Whether something waits that goes first: whatever else can go now, and what this one builds on. */
const hasToWait = (change: QueuedChange) =>
  (useSyncStore().syncEnabled && due().some(each => each.id !== change.id)) ||
  outbox.changes().some(each => each.status === 'pending' && isAhead(each, change))

/** Its caller waits for the answer, but not for long: then the change goes on by itself. `kept`: the device had room. */
function sendNow(change: QueuedChange, kept: Promise<boolean>): Promise<Outcome> {
  attended.add(change.id)
  const answered = keepBusy(change, () => attempt(change, kept)).finally(() => attended.delete(change.id))
  const isSlow = new Promise(done => setTimeout(done, AppConfig.networkTimeout.save))
  return Promise.race([answered, isSlow.then(() => kept).then(isKept => (isKept ? leaveToQueue(change) : answered))])
}

function leaveToQueue({ id }: QueuedChange): Outcome {
  attended.delete(id)
  outbox.markWaiting(each => each.id === id)
  return { state: 'queued' }
}

/** The first try. It is left out where something goes before it, or there is no network. */
async function attempt(queued: QueuedChange, kept: Promise<boolean>): Promise<Outcome> {
  // its user looks for it on the screen; and were it sent before it is kept, an app that ends would still offer its draft
  await Promise.all([drawn(), kept])
  if (tempIdsIn(queued).length) await outbox.catchUp() // another window may still have to make that record
  // it may have learnt the id of its record meanwhile
  let change = outbox.changes().find(each => each.id === queued.id) ?? queued
  const isFirst = !outbox.changes().some(each => each.id !== change.id && isAhead(each, change))
  const isPossible = isFirst && !(await isOffline())
  if (isPossible) change = await withIds(change)
  const isAwaited = () => attended.has(queued.id)
  const reply = isPossible && (await deliver(change, { isUncovered: true, isAwaited })) // the page shows it already
  return isAnswered(reply) ? takeFirstAnswer(change, reply, !isAwaited()) : keepWaiting(change, kept)
}

/** Nobody answered: it is sent later, if the device has room for it. */
async function keepWaiting({ id }: QueuedChange, kept: Promise<boolean>): Promise<Outcome> {
  if (await kept) {
    outbox.markWaiting(each => each.id === id)
    return { state: 'queued' }
  }
  drop(id)
  toast('手机存储空间不足，未能保存')
  return { state: 'refused' }
}

/** `isLate`: its caller has gone on, and told the user that it is kept. */
async function takeFirstAnswer(change: QueuedChange, reply: Envelope, isLate: boolean): Promise<Outcome> {
  if (reply.code === 0) {
    await finish(change, reply)
    if (isLate) void kinds.get(change.dataType)?.refresh() // nobody else reads any more what the server made of it
    return { state: 'saved', data: reply.data }
  }
  const mended = await mend(change, reply)
  if (!mended && isLate) keepRefused(change, reply)
  else if (!mended) drop(change.id) // the user was told, and still has before him what he wrote
  return mended ?? { state: 'refused' }
}

const changesOfSame = (change: QueuedChange) =>
  outbox.changes().filter(each => !each.isEvent && recordKeyOf(each) === recordKeyOf(change))
/** The change of the same record that was refused before. */
const refusedBefore = (change: QueuedChange) =>
  change.isEvent ? undefined : changesOfSame(change).find(({ status }) => status === 'failed')

/** Who deletes a record no longer wants what was refused, and who writes to it no longer wants it deleted. */
const endsRefused = (change: QueuedChange, refused: QueuedChange) =>
  change.operation === 'delete' || refused.operation === 'delete'
/** Else the server has the record, and has to hear of this change by itself. */
const goesWithRefused = (change: QueuedChange, refused: QueuedChange) =>
  refused.operation === 'create' || !endsRefused(change, refused)

/**
 * What is done to a record whose last change was refused goes out together with that: on the screen they are one. With
 * the making of a record goes all that has waited for it. Resolves when it is kept.
 */
function joinRefused(change: QueuedChange, refused: QueuedChange) {
  const isUnmade = refused.operation === 'create' // the server never had the record
  // but for a tick that makes the next task: that is a change of its own
  const joined = changesOfSame(change).filter(each => each.status === 'failed' || (isUnmade && !each.tempId))
  const others = outbox.edited(each => (joined.includes(each) ? undefined : each))
  outbox.become({ changes: others.changes })
  const again = endsRefused(change, refused) ? [] : [asOne(refused, [...joined, change])]
  const drafts = goesWithRefused(change, refused) ? takeDrafts(change) : []
  return outbox.putBack(again, [...others.entries, ...drafts])
}
/**
 * The refused change with all that was done since: it waits again. Another window may be sending the old one at this moment,
 * so this is a change of its own.
 */
function asOne(refused: QueuedChange, all: readonly QueuedChange[]): QueuedChange {
  const last = all.at(-1)!
  const { id, ...data } = Object.assign({}, ...all.map(each => each.data))
  const again = { ...refused, id: last.id, status: 'pending', attempts: 0, error: null } as const
  // a record keeps its place among the others that were made, and before what is done to it
  if (refused.operation === 'create') return { ...again, data }
  // the server has heard of none of them: it knows what stood in a field before the first
  const before = Object.keys(data).flatMap(name => {
    const first = all.find(each => name in each.data)?.before ?? {}
    return name in first ? [[name, first[name]]] : []
  })
  return { ...again, data: { ...data, id }, before: Object.fromEntries(before), timestamp: last.timestamp }
}
