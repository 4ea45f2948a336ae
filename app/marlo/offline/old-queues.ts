// Earlier versions of the app kept what waits in lists: these become changes of their own at the first start.
import { type Change, type QueuedChange, recordOf } from '#core/change'
import { syncedKinds } from '#core/kinds'
import { fieldsOf, type Id, idOf, isRecord, listOf } from '#core/value'
import { storage } from '@/phone/storage'

const lists = {
  tallora_pending_changes: 'pending',
  tallora_sent_changes: 'pending',
  tallora_failed_changes: 'failed',
} as const
const calls = 'offline_queue'
const ids = 'tallora_temp_ids'

/**
 * Turns one entry of the `calls` queue into a change, or into nothing if its kind isn't in
 * `syncedKinds`, it is completed, or its type is `sync`.
 */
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

/** `keep` stores one change; if it throws, the device is full and the next start tries again. */
export function takeOver(user: Id, keep: (change: QueuedChange) => void) {
  const text = storage.get(calls)
  // The list decides the status, whatever the change itself says: a sent one waits again as
  // pending.
  const old: QueuedChange[] = Object.entries(lists).flatMap(([key, status]) =>
    listOf(storage.get(key)).map(change => ({ ...(change as QueuedChange), status })),
  )
  try {
    // Text that can't be parsed throws here, before the first `keep`: nothing is stored and the
    // old lists stay.
    if (typeof text === 'string') old.push(...listOf(JSON.parse(text)).flatMap(operation => changeOf(operation) ?? []))
    const known = storage.get(ids)
    for (const change of old) {
      const id = isRecord(known) ? known[recordOf(change)] : undefined
      const data = change.operation !== 'create' && id ? { ...change.data, id } : change.data
      keep({ ...change, data, userId: change.userId ?? user })
    }
    // Reached only when `keep` threw for none of them: until then the old entries stay, so a later
    // start goes through all of them again.
    for (const key of [...Object.keys(lists), calls, ids]) storage.remove(key)
  } catch {}
}
