// What the server has taken or told since a list was last fetched. It lies over the list until that is fetched again.
import { type Change, type DataType, type Layer, type QueuedChange, recordOf } from '#core/change'
import type { Group } from '#core/group'
import { declaredKinds } from '#core/kinds'
import { type Fields, type Id, isEqual, sameId } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { signedInUser } from '@/marlo/session/session'
import type { Entry } from '@/phone/kept'
import { draftsBack } from './forms'
import { callFromNowOn, tempIdsIn, withId } from './ids'
import type { Learnt } from './outbox'
import * as outbox from './outbox'

/**
 * The server has a change: it waits no more, and stands among what was learnt. A record that got its id by that is
 * called so from now on, also by what waits. Without `isTaken` the server only told that the record is gone: then the
 * change is never sent again.
 */
export function noteTaken(change: QueuedChange, madeId?: Id, { isUrgent = true, isTaken = true } = {}) {
  const oldId = oldIdOf(change, madeId)
  for (const name of [change.tempId, oldId]) if (madeId && name) callFromNowOn(change.dataType, name, madeId)
  const waiting = outbox.edited(each => (each.id === change.id ? undefined : afterIt(each, change, madeId)))
  const learnt = oldId ? outbox.learnt().map(each => learntWithNewId(each, change, madeId)) : outbox.learnt()
  const taken = learntFrom(change, madeId, isTaken)
  draftsBack(change.id) // only forgets them: nobody wants them back any more
  void outbox.writeDown([
    ...waiting.entries,
    outbox.takenOut(change), // also when its user has signed out meanwhile, and it isn't among those that wait
    ...(oldId ? learnt.filter(isRenamed).map(asEntry) : []),
    ...(signedInUser() === undefined ? [] : [asEntry(taken)]), // who has signed out leaves no texts here
  ])
  outbox.become({ changes: waiting.changes, learnt: [...learnt, taken] }, isUrgent)
}
const isRenamed = (each: Learnt, i: number) => each !== outbox.learnt()[i]
const asEntry = (each: Learnt): Entry => [outbox.learntKey(each), each]
const asRemoved = (each: Learnt): Entry => [outbox.learntKey(each), undefined]

/** A record that is made anew had an id, and may get another one: this is the old one, where they differ. */
function oldIdOf({ operation, data }: QueuedChange, madeId?: Id) {
  const id = operation === 'create' ? (data.id as Id | undefined) : undefined
  return madeId && id && !sameId(id, madeId) ? id : undefined
}
/** The same change, where it names such a record: by the new id. */
function withNewId<T extends Layer>(each: T, taken: QueuedChange, madeId?: Id): T {
  const oldId = oldIdOf(taken, madeId)
  if (!oldId) return each
  const types: Readonly<Record<string, string>> = { ...declaredKinds.get(each.dataType)?.names, id: each.dataType }
  const naming = Object.keys(types).filter(name => types[name] === taken.dataType && sameId(each.data[name], oldId))
  return naming.length
    ? { ...each, data: { ...each.data, ...Object.fromEntries(naming.map(name => [name, madeId])) } }
    : each
}
function learntWithNewId(each: Learnt, taken: QueuedChange, madeId?: Id): Learnt {
  const renamed = withNewId(each, taken, madeId)
  return renamed === each || !each.sent ? renamed : { ...renamed, sent: withNewId(each.sent, taken, madeId) }
}

/** A change that waits when another was taken. What names a record that wasn't made is for the server to judge. */
function afterIt(waiting: QueuedChange, taken: QueuedChange, madeId?: Id) {
  const each = withNewId(waiting, taken, madeId)
  return taken.tempId && madeId && tempIdsIn(each).includes(taken.tempId) ? withId(each, taken.tempId, madeId) : each
}

/** What lies over the list from now on. Only what was taken is sent again, should the server lose it. */
function learntFrom(change: QueuedChange, madeId: Id | undefined, isTaken: boolean): Learnt {
  const { id, tempId, dataType, operation, isEvent = false, createdAt, seen, former, group } = change
  const isMade = operation === 'create' && madeId
  const sent = isMade ? { ...change, data: { ...change.data, id: madeId } } : change
  // a task that was ticked names the next one by its id now, or none where none was made
  const named = tempId ? withId(change, tempId, madeId ?? '').data : change.data
  return {
    ...{ id, dataType, operation, isEvent, createdAt, at: outbox.stamp() },
    data: isMade ? { ...sent.data, tempId } : named,
    ...(isTaken && { sent }),
    ...(tempId && { tempId }),
    ...(seen !== undefined && { seen }),
    ...(former && { former }),
    ...(group && { group }),
  }
}

/** A record was read by itself: what was known of it before is old. */
export function noteRead(dataType: DataType, record: Fields, askedAt: number) {
  const learnt = outbox.learnt()
  const isSame = (each: Learnt) => each.dataType === dataType && recordOf(each as Change) === String(record.id)
  if (learnt.some(each => isSame(each) && each.operation === 'read' && each.at > askedAt)) return
  const old = learnt.filter(each => isSame(each) && each.at <= askedAt)
  const read: Learnt = { id: newId('read_'), dataType, operation: 'read', data: record, at: askedAt }
  // what was taken may have to be sent again
  const taken = old.filter(({ sent }) => sent).map(each => ({ ...each, isRead: true }))
  const needless = old.filter(({ sent }) => !sent)
  void outbox.writeDown([...needless.map(asRemoved), ...[...taken, read].map(asEntry)])
  const others = learnt.filter(each => !old.includes(each))
  outbox.become({ learnt: [...others, ...taken, read].sort((a, b) => a.at - b.at) })
}

/**
 * A list was fetched, one's own or what a group shares: it holds all that happened before it was asked for. Answers which
 * keys its copy makes needless.
 */
export function dropLearntBefore(dataType: DataType, askedAt: number, group?: Group) {
  const isOld = (each: Learnt) => each.dataType === dataType && isEqual(each.group, group) && each.at <= askedAt
  const old = outbox.learnt().filter(isOld)
  outbox.become({ learnt: outbox.learnt().filter(each => !old.includes(each)) })
  return old.map(outbox.learntKey)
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
  const taken = outbox.learnt().filter(each => each.dataType === dataType && each.sent)
  if (!taken.length) return
  outbox.become({ learnt: outbox.learnt().filter(each => !taken.includes(each)) })
  const again = taken.map(({ sent }): QueuedChange => ({ ...sent!, status: 'pending', isAgain: true }))
  void outbox.putBack(again, taken.map(asRemoved))
}
