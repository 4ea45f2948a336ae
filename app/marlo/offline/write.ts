// What the user does now goes to the server at once, if it can be had.
import type { Change, QueuedChange } from '#core/change'
import { tooLong } from '#core/limits'
import { AppConfig } from '@/marlo/config'
import { changesWait } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { signedInUser } from '@/marlo/session/session'
import { toast } from '@/phone/feedback'
import {
  drop,
  inTurn,
  isAnswered,
  keepRefused,
  mend,
  nameOf,
  namesIn,
  type Outcome,
  post,
  settle,
  touchedBy,
  withIds,
} from './delivery'
import { kinds } from './kinds'
import { isOffline } from './network'
import * as outbox from './outbox'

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

export async function write(change: Change & Partial<QueuedChange>): Promise<Outcome> {
  if (followUser()) return { state: 'refused' }
  const complaint = tooLong(change.dataType, change.data)
  if (complaint) {
    toast(complaint)
    return { state: 'refused' }
  }
  const written = outbox.build({ ...change, status: 'syncing' })
  if (signedInUser() === undefined) {
    const reply = await post(written, {}) // which asks to sign in
    return reply && reply.code === 0 ? { state: 'saved', data: reply.data } : { state: 'refused' }
  }
  const joined = joinRefused(written)
  if (joined) {
    await joined
    return { state: 'queued' }
  }
  const isHeld = outbox.isHeld()
  const kept = outbox.add(written)
  const isBehind = outbox.changes().some(each => each.status === 'pending' && isAhead(each, written))
  if ((isHeld || isBehind) && (await kept)) {
    if (!isHeld) outbox.wait(each => each.id === written.id)
    return { state: 'queued' }
  }
  attended.add(written.id)
  const answered = inTurn(written, () => attempt(written, kept)).finally(() => attended.delete(written.id))
  const isSlow = new Promise(done => setTimeout(done, AppConfig.networkTimeout.save))
  return Promise.race([answered, isSlow.then(() => kept).then(isKept => (isKept ? leave(written) : answered))])
}

function leave({ id }: QueuedChange): Outcome {
  attended.delete(id)
  outbox.wait(each => each.id === id)
  return { state: 'queued' }
}

async function attempt(written: QueuedChange, kept: Promise<boolean>): Promise<Outcome> {
  if (outbox.tempIdsIn(written).length) await outbox.catchUp() // another window may still have to make that record
  // it may have learnt the id of its record meanwhile
  let change = outbox.changes().find(each => each.id === written.id) ?? written
  const isFirst = !outbox.changes().some(each => each.id !== change.id && isAhead(each, change))
  const isPossible = isFirst && !(await isOffline())
  if (isPossible) change = await withIds(change)
  const isAwaited = () => attended.has(written.id)
  const reply = isPossible && (await post(change, { isUncovered: true, isAwaited })) // the page shows it already
  if (!isAnswered(reply)) {
    if (await kept) {
      outbox.wait(each => each.id === change.id)
      return { state: 'queued' }
    }
    drop(change.id)
    toast('手机存储空间不足，未能保存')
    return { state: 'refused' }
  }
  const isLate = !isAwaited()
  if (reply.code === 0) {
    settle(change, reply, true)
    if (isLate) void kinds.get(change.dataType)?.refresh()
    return { state: 'saved', data: reply.data }
  }
  const mended = await mend(change, reply)
  if (!mended && isLate) keepRefused(change, reply)
  else if (!mended) drop(change.id) // the user was told, and still has before him what he wrote
  return mended ?? { state: 'refused' }
}

/** Whether one has to be sent before the other. */
const isAhead = (earlier: QueuedChange, change: QueuedChange) =>
  earlier.timestamp < change.timestamp &&
  (earlier.status !== 'failed' || earlier.operation === 'create') &&
  touchedBy(earlier).some(name => namesIn(change).includes(name))

/** What is done to a record whose last change was refused goes out together with that: on the screen they are one. */
function joinRefused(change: QueuedChange) {
  const isRefused = (each: QueuedChange) => each.status === 'failed' && !each.isEvent && nameOf(each) === nameOf(change)
  const refused = outbox.changes().filter(isRefused)
  const [first] = refused
  if (!first || change.isEvent) return false
  const isMade = first.operation === 'create'
  const isOver = change.operation === 'delete' || first.operation === 'delete'
  const { id: _id, ...data } = Object.assign({}, ...refused.map(each => each.data), change.data)
  const again = { status: 'pending', attempts: 0, error: null, timestamp: change.timestamp } as const
  const edited = outbox.edit(
    each => refused.includes(each),
    each =>
      each === first && !isOver ? { ...first, ...again, data: isMade ? data : { ...data, id: _id } } : undefined,
  )
  return (isMade || !isOver) && edited
}
