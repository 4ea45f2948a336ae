// Changes that people made and the server doesn't know yet, and how a list looks with them.
import { toDateTimeString } from './date'
import type { Fields, Id } from './value'

export const ChangeType = { CREATE: 'create', UPDATE: 'update', DELETE: 'delete' } as const
export const ChangeStatus = { PENDING: 'pending', SYNCING: 'syncing', FAILED: 'failed' } as const

/** A kind of records, as its file in kinds/ is called. */
export type DataType = string
export type ChangeType = (typeof ChangeType)[keyof typeof ChangeType]
export type ChangeStatus = (typeof ChangeStatus)[keyof typeof ChangeStatus]

/** What a writer hands over. */
export interface Change {
  dataType: DataType
  operation: ChangeType
  /** What the server is sent: of an update only what the user changed. `id` in it is the record's, or a temporary one. */
  data: Fields
  /**
   * The id under which a new record is shown until the server gives it one. The server keeps it, too. Also of a change
   * that makes another record beside its own: then `next` in its data names that.
   */
  tempId?: string
  /** It counts by itself, like a check-in, whatever is changed before or after it. */
  isEvent?: boolean
  /**
   * What the user had before him where he changed a text or a list: the server tells by it what each device did, and
   * which text nobody has read. A long text goes by its digest.
   */
  before?: Fields
}

export interface QueuedChange extends Change {
  id: string
  userId: Id | null
  /** When it was made, by the server's clock as far as the device knows it. */
  timestamp: number
  /** The user's, when he made it. */
  timeZone?: string
  /** The version of the record that the user had before him. */
  seen?: number
  /** Of a deletion: the fields in which he had an older one before him, under a text of his own that hid the rest. */
  seenFields?: Record<string, string>
  deviceId: string
  /** `syncing` is on its first way to the server; later tries are made while it is `pending`. */
  status: ChangeStatus
  attempts: number
  createdAt: string
  syncStartedAt?: string
  error?: { message: string; shouldRetry: boolean } | null
  failedAt?: string | null
  retriedAt?: string
  /** The server had taken it, and was put back from an older copy since. What follows from it has followed already. */
  isAgain?: boolean
}

/** A text that gave way to a newer one, though whoever wrote that hadn't read it. It stays beside its record. */
export interface Replaced {
  field: string
  text: string
  /** When it was written, by the server's clock. */
  at: number
  deviceId: string
}

/** No state that the server still has gave a count between these two. */
export interface Gap {
  after: number
  until: number
}
export const isWithin = (gaps: readonly Gap[], count: number) =>
  gaps.some(({ after, until }) => after < count && count < until)

/** Why the server doesn't do what a change asks for, where the device knows what to do about it. */
export const verdict = {
  /** Deleted elsewhere: nothing is left to be done. */
  gone: 410,
  /** A text for a record that is in no trash either: it has to become a record of its own. */
  homeless: 412,
  /** A deletion that didn't know of a text, or a second check-in on one day: nothing is done, the device reads anew. */
  unread: 409,
} as const

/** The server is busy, or has trouble of its own: that is no verdict. */
export const isTrouble = (code: number) => code === 429 || (code >= 500 && code < 600)

/** A tick, a pin and a place in the list are no edits. */
const ticks = new Set(['id', 'status', 'sortOrder'])
const withoutTicks = (value: unknown) =>
  JSON.stringify(value, (_, inner: unknown) =>
    typeof inner === 'boolean' || inner === null || inner === '' ? undefined : inner,
  )
export const isEdit = (before: Fields, changes: Fields) =>
  Object.entries(changes).some(
    ([name, value]) => !ticks.has(name) && withoutTicks(value) !== withoutTicks(before[name]),
  )

/** The record that a change is about, as text. */
export const recordOf = ({ tempId, data }: Change) => String(data.id ?? tempId ?? '')

export const isTempId = (id: unknown): id is string => typeof id === 'string' && id.startsWith('temp_')

/** A mark on a shown record whose last change is not on the server: it waits, or the server refused it. */
export type SyncState = { syncState?: 'waiting' | 'refused'; syncError?: string }

const markOf = ({ status, error }: Layer): SyncState => {
  if (status === 'failed') return { syncState: 'refused', syncError: error?.message ?? '' }
  return status === 'pending' ? { syncState: 'waiting' } : {}
}

/** A change, or a record as it was last read by itself. */
export type Layer = Omit<Change, 'operation'> & { operation: ChangeType | 'read' } & Partial<
    Pick<QueuedChange, 'status' | 'error' | 'createdAt' | 'seen'>
  >
export interface Overlay {
  /** How an event changes a record. */
  apply?: ((record: Fields, event: Layer) => Fields) | undefined
  /** Whether a record made meanwhile belongs into this list. */
  admits?: ((record: Fields) => boolean) | undefined
  /** What else a change brings about: in its own record, which it answers, and in the list. */
  follow?: ((after: Fields, before: Fields, layer: Layer, list: Listed) => Fields) | undefined
}
interface Listed {
  find(id: string): Fields | undefined
  put(record: Fields): void
  drop(record: Fields): void
}

/** The same change over the same record gives the same outcome: of thousands only what changed is made anew. */
const outcomes = new WeakMap<Layer, { before: Fields | undefined; after: Fields }>()
function outcomeOf(layer: Layer, before: Fields | undefined, apply: Overlay['apply']) {
  const known = outcomes.get(layer)
  if (known && known.before === before) return known.after
  const { operation, data, tempId, isEvent, createdAt } = layer
  const made = () => ({ id: tempId, tempId, createTime: createdAt && toDateTimeString(new Date(createdAt)), ...data })
  const changed = () => {
    if (operation === 'delete') return before
    // a change may know the record only by its temporary id
    return isEvent && apply ? apply(before as Fields, layer) : { ...before, ...data, id: before?.id }
  }
  const mark = before?.syncState === 'refused' ? {} : markOf(layer) // which has to be mended first
  const after: Fields = { ...(before ? changed() : made()), ...mark }
  outcomes.set(layer, { before, after })
  return after
}

/** Lays what the user did, oldest first, over the records as the server last told them. */
export function layChanges(records: readonly Fields[], layers: readonly Layer[], overlay: Overlay = {}) {
  if (!layers.length) return records
  const list = new Map<string, Fields>()
  /** The server's ids of records that were made on a device. */
  const ids = new Map<string, string>()
  const put = (record: Fields) => {
    list.set(String(record.id), record)
    if (record.tempId) ids.set(String(record.tempId), String(record.id))
  }
  records.forEach(put)
  const added: string[] = []
  const listed: Listed = {
    find: id => list.get(ids.get(id) ?? id),
    put(record) {
      put(record)
      added.push(String(record.id))
    },
    drop: record => void list.delete(String(record.id)),
  }
  for (const layer of layers) {
    const name = recordOf(layer as Change)
    const id = ids.get(name) ?? name
    const shown = list.get(id)
    const isNew = layer.operation === 'create' || layer.operation === 'read'
    // a record that could not be deleted is there, whatever the user wished
    if (layer.operation === 'delete' && layer.status !== 'failed') list.delete(id)
    else if (layer.operation === 'read' && shown) put(layer.data)
    else if (shown && !isNew) {
      const after = outcomeOf(layer, shown, overlay.apply)
      list.set(id, overlay.follow?.(after, shown, layer, listed) ?? after)
    } else if (!shown && isNew) {
      const record = outcomeOf(layer, undefined, undefined)
      if (overlay.admits && !overlay.admits(record)) continue
      listed.put(record)
    }
  }
  // new ones stand in front, the newest first
  const front = added.reverse().flatMap(id => {
    const record = list.get(id)
    list.delete(id)
    return record ? [record] : []
  })
  return [...front, ...list.values()]
}
