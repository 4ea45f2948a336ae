// Earlier versions of the app kept in the small storage what comes in quantity. It comes along at the first start; a
// window in which such a version is still open may leave more.
import { type Change, type QueuedChange, recordOf } from '#core/change'
import { syncedKinds } from '#core/kinds'
import { listKeys } from '#core/storage-keys'
import { fieldsOf, type Id, idOf, isRecord, listOf, parseJson, sameId } from '#core/value'
import { type Entry, kept } from '@/phone/kept'
import { isCache, storage } from '@/phone/storage'

const lists = {
  tallora_pending_changes: 'pending',
  tallora_sent_changes: 'pending',
  tallora_failed_changes: 'failed',
} as const
const firstQueue = 'offline_queue'
const ids = 'tallora_temp_ids'

/** An operation of the first queue, as a change. What was done by then, or is no record's, becomes none. */
function changeOf(operation: unknown): QueuedChange | undefined {
  const { id, type, status, payload, metadata, createdAt, error } = fieldsOf(operation)
  const { dataType, data, id: about } = fieldsOf(payload)
  const kind = syncedKinds[String(dataType)]
  if (!kind || status === 'completed' || type === 'sync') return
  return {
    id: String(id),
    dataType: kind,
    operation: type as Change['operation'],
    data: type === 'create' ? fieldsOf(data) : { id: about, ...fieldsOf(data) },
    ...(type === 'create' && { tempId: `temp_${id}` }),
    userId: idOf(fieldsOf(metadata).userId) || null,
    timestamp: Date.parse(String(createdAt)),
    deviceId: '',
    status: status === 'failed' ? 'failed' : 'pending',
    attempts: 0,
    createdAt: String(createdAt),
    error: error ? { message: String(error), shouldRetry: false } : null,
  }
}

/** What waited in lists becomes changes of their own. */
function waiting(user: Id): Entry[] {
  const old: QueuedChange[] = Object.entries(lists).flatMap(([key, status]) =>
    listOf(storage.get(key)).map(change => ({ ...(change as QueuedChange), status })),
  )
  old.push(...listOf(parseJson(storage.get(firstQueue))).flatMap(operation => changeOf(operation) ?? []))
  const known = storage.get(ids)
  return old.map(change => {
    const id = isRecord(known) ? known[recordOf(change)] : undefined
    const data = change.operation !== 'create' && id ? { ...change.data, id } : change.data
    const userId = change.userId ?? user
    return [`change:${userId}:${change.id}`, { ...change, data, userId }]
  })
}

/** The backup and the earlier versions, also those of people who aren't signed in. */
const ownName = /^(?:aside:([^:]+):)?(tallora-local-backup|tallora_version_history_list)$/
const takenName = /^tallora-taken-(.+)-cache$/
const isList = (key: string, value: unknown) => isCache(key) && Array.isArray(value)

/** Where something stands from now on: beside what is there already, but the copy of a list only where there is none. */
async function placesOf([key, value]: Entry, user: Id): Promise<Entry[]> {
  const [, owner = user, name] = key.match(ownName) ?? []
  if (name) {
    const place = `own:${owner}:${name}`
    const isThere = (each: unknown) => listOf(value).some(other => sameId(fieldsOf(other).id, fieldsOf(each).id))
    const before = Array.isArray(value) && listOf(await kept.get(place)).filter(each => !isThere(each))
    return [[place, before ? [...listOf(value), ...before] : value]]
  }
  const [, taken] = key.match(takenName) ?? []
  if (taken) return [[`news:${user}:${taken}`, value]]
  const [head, part] = listKeys(user, key)
  if (await kept.get(head)) return []
  return [
    [`${part}0`, value],
    [head, { version: 0, writtenAt: Date.now(), parts: ['0'] }],
  ]
}

let moving: Promise<void> | undefined
/** Before anything is read. If it fails, on a full device say, the next start tries again. */
export function takeOver(user: Id) {
  moving ??= move(user)
    .catch(() => {})
    .finally(() => {
      moving = undefined
    })
  return moving
}
/** Nothing leaves its old place before it stands in the new one. */
async function move(user: Id) {
  const keys = storage.keys()
  const queues = [...Object.keys(lists), firstQueue, ids].filter(key => keys.includes(key))
  const others = keys
    .map((key): Entry => [key, isCache(key) || ownName.test(key) ? storage.get(key) : undefined])
    .filter(([key, value]) => value && (ownName.test(key) || takenName.test(key) || isList(key, value)))
  if (!queues.length && !others.length) return
  const places = await Promise.all(others.map(entry => placesOf(entry, user)))
  await kept.write([...waiting(user), ...places.flat()])
  for (const key of [...queues, ...others.map(([key]) => key)]) storage.remove(key)
}
