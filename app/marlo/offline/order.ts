// Changes go out in the order in which they were made. This tells which of them build on which: the others needn't wait.
import { type Change, isTempId, type QueuedChange } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { type Id, idOf } from '#core/value'
import { recordKey, recordKeyOf, tempIdsIn } from './ids'

/**
 * What a change touches: its own record, and the one that it makes or takes away beside that (`next`: a repeating task that
 * is ticked makes the following one). In a kind where one record ends another, all of them.
 */
export const touchedBy = (change: Change) => {
  const next = idOf(change.data.next)
  const others = declaredKinds.get(change.dataType)?.endsOthers ? [change.dataType] : []
  return [recordKeyOf(change), ...(next ? [recordKey(change.dataType, next)] : []), ...others]
}
/** What a change touches, and what else it names: a record that is still to be made, say. */
export function namesIn(change: Change) {
  const named = Object.entries(declaredKinds.get(change.dataType)?.names ?? {}).flatMap(([field, dataType]) => {
    const id = change.data[field] as Id
    return id && !isTempId(id) ? recordKey(dataType, id) : []
  })
  return [...touchedBy(change), ...named, ...tempIdsIn(change)]
}

/**
 * What nobody else may touch before a change is sent. A refused one holds nobody up, unless it makes a record: what is done
 * to that has to wait.
 */
export function holdsUp(change: QueuedChange) {
  if (change.status !== 'failed') return touchedBy(change)
  return change.operation === 'create' ? [recordKeyOf(change)] : []
}

/** Whether one has to be sent before the other. */
export const isAhead = (earlier: QueuedChange, change: QueuedChange) =>
  earlier.timestamp < change.timestamp && holdsUp(earlier).some(name => namesIn(change).includes(name))
