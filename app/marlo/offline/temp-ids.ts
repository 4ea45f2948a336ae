// Records made without a network have a temporary id until the server gives them one. The pairs stay on the device: a
// page still open on the temporary id saves to the right record, after a restart too.
import type { Change } from '#core/change'
import { isTempId } from '#core/change'
import type { Id } from '#core/value'
import { isRecord } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora_temp_ids'
const kept = 2000

const read = () => {
  const pairs = getStorageSync(key)
  return (isRecord(pairs) ? pairs : {}) as Record<string, Id>
}

export const newTempId = (prefix = 'temp_') => newId(prefix)

/** The server's id of a record, as far as it has one. */
export const realId = (id: Id): Id => (isTempId(id) ? (read()[id] ?? id) : id)

export const withRealId = <C extends Change>(change: C): C =>
  isTempId(change.data.id) ? { ...change, data: { ...change.data, id: realId(change.data.id as Id) } } : change

export function rememberId(tempId: Id, id: Id) {
  setStorageSync(key, Object.fromEntries(Object.entries({ ...read(), [tempId]: id }).slice(-kept)))
}
