// Records get their ids from the server. One that was made here has a temporary id until then, and changes that wait name
// it by that: here they learn the present one.
import { type Change, type DataType, isTempId, type QueuedChange, recordOf, withMade } from '#core/change'
import type { Id } from '#core/value'
import { userChanged } from '@/marlo/seams'

/** Tells a record from all others: ids count anew in each kind, temporary ones are unique. */
export const recordKey = (dataType: DataType, id: unknown) => (isTempId(id) ? id : `${dataType} ${id}`)
/** The same for the record that a change is about. */
export const recordKeyOf = (change: Change) => recordKey(change.dataType, recordOf(change))

/** The ids of records still to be made that a change names, its own record's among them; not what it makes itself. */
export const tempIdsIn = ({ data, tempId }: Change) =>
  Object.values(data)
    .flat()
    .filter(isTempId)
    .filter(id => id !== tempId)

/** The same change, where a record that was still to be made is called by the id that it got. */
export const withId = (change: QueuedChange, tempId: string, id: Id): QueuedChange => ({
  ...change,
  data: withMade(change.data, new Map([[tempId, id]])),
})

/** By which ids records go that were called otherwise here: made, or found to be the same as another device's. */
const present = new Map<string, Id>()
userChanged.join(() => present.clear())
export const presentId = (dataType: DataType, id: unknown) => present.get(recordKey(dataType, id))
export const callFromNowOn = (dataType: DataType, id: unknown, now: Id) => present.set(recordKey(dataType, id), now)
