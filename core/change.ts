// Changes that people made and the server doesn't know yet, and how a list looks with them.
import { toDateTimeString } from './date'
import type { Group } from './group'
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
  /** Of a record that the list no longer has, as its user had it before him: he sees it again once he has written to it. */
  former?: Fields
  /** Somebody else's record: the family or team that shares it, as its list is asked for. One's own list never shows it. */
  group?: Group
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
  /** Of a deletion: up to which count the device had heard of the kinds that are parts of the record. */
  seenParts?: Record<string, string>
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

/** Many writes travel in one parcel. They are done in their order, each by itself. */
export interface Parcelled {
  method: string
  /** Begins behind the address of the server's calls. */
  url: string
  headers: Record<string, string>
  body?: string
  /** The id by which the others call the record that this one makes. */
  makes?: string | undefined
  /** Its places in the parcel: it is left undone, and answered nothing, unless all of these were taken. */
  after?: number[] | undefined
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
  /** A part of something that was removed for good: that has to be made anew before it. */
  wholeless: 424,
  /** A deletion that didn't know of a text, or a second check-in on one day: nothing is done, the device reads anew. */
  unread: 409,
  /** Somebody else's record, at which the user may only look. */
  forbidden: 403,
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

/** The same fields, where records that were still to be made are called by the ids that they got. */
export function withMade(data: Fields, made: ReadonlyMap<unknown, Id>): Fields {
  const named = (value: unknown): unknown => (Array.isArray(value) ? value.map(named) : (made.get(value) ?? value))
  return Object.fromEntries(
    Object.entries(data).map(([name, value]) => [name, name === 'tempId' ? value : named(value)]),
  )
}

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
  /** What else a change brings about: in its own record, which it answers, and in the list. A new one had nothing before. */
  follow?: ((after: Fields, before: Fields | undefined, layer: Layer, list: Listed) => Fields) | undefined
  /** Whether people write in a field by hand: such a text brings a deleted record back. */
  isByHand?: (field: string) => boolean
  /** What was deleted, as it was, by its id: is brought up to date. */
  gone?: Map<string, Fields>
  order?: (a: Fields, b: Fields) => number
}
interface Listed {
  find(id: string): Fields | undefined
  put(record: Fields): void
  drop(record: Fields): void
  /** What becomes of the other ones. */
  changeOthers(how: (record: Fields) => Fields): void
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

/** Finds records by what they have in a field. An index of thousands pays only for many questions. */
function finderBy(field: 'id' | 'tempId', records: readonly Fields[]) {
  const known = new Map<string, Fields | undefined>()
  let isWhole = false
  function lookFor(text: string) {
    const number = Number(text)
    return records.find(({ [field]: value }) => value === number || value === text)
  }
  return (text: string) => {
    if (isWhole || known.has(text)) return known.get(text)
    if (known.size < 8) known.set(text, lookFor(text))
    else {
      for (const record of records) if (record[field]) known.set(String(record[field]), record)
      isWhole = true
    }
    return known.get(text)
  }
}

/** A list while it changes: what isn't changed is not looked at. `gone` is what was deleted from it, by its id. */
function changing(records: readonly Fields[], gone: Map<string, Fields>) {
  const [findFirst, findMade] = [finderBy('id', records), finderBy('tempId', records)]
  /** What became of records that were in the list at first. Of one that was taken out, nothing. */
  const became = new Map<Fields, Fields | undefined>()
  /** What is new. Where such a one was taken out its place is kept: it may come back. */
  const added = new Map<string, Fields | undefined>()
  /** The server's ids of records that were made on a device. */
  const ids = new Map<string, string>()
  const noteIds = ({ id, tempId }: Fields) => tempId && ids.set(String(tempId), String(id))
  gone.forEach(noteIds)

  const idOf = (name: string) => ids.get(name) ?? String(findMade(name)?.id ?? name)
  function find(name: string) {
    const id = idOf(name)
    const first = findFirst(id)
    return first && became.has(first) ? became.get(first) : (first ?? added.get(id))
  }
  function put(record: Fields) {
    const id = String(record.id)
    const first = findFirst(id)
    if (first) became.set(first, record)
    else added.set(id, record)
    gone.delete(id)
  }
  function add(record: Fields) {
    added.delete(String(record.id)) // made anew, it is the newest
    put(record)
    noteIds(record)
  }
  function drop(record: Fields) {
    const id = String(record.id)
    const first = findFirst(id)
    if (first) became.set(first, undefined)
    else if (added.has(id)) added.set(id, undefined)
    gone.set(id, record)
  }
  /** New ones stand in front, the newest first. */
  function all() {
    const present = became.size
      ? records.flatMap<Fields>(record => (became.has(record) ? (became.get(record) ?? []) : record))
      : records
    return [...[...added.values()].reverse().filter(record => record !== undefined), ...present]
  }
  return { idOf, find, put, add, drop, all }
}

/** Lays what the user did, oldest first, over the records as the server last told them. */
export function layChanges(records: readonly Fields[], layers: readonly Layer[], overlay: Overlay = {}) {
  if (!layers.length) return records
  const { apply, admits, follow, gone = new Map<string, Fields>(), order } = overlay
  const list = changing(records, gone)
  for (const layer of layers) {
    const id = list.idOf(recordOf(layer as Change))
    const shown = list.find(id) ?? (bringsBack(layer, overlay) ? (gone.get(id) ?? formerOf(layer, id)) : undefined)
    const isNew = layer.operation === 'create' || layer.operation === 'read'
    const changeOthers = (how: (record: Fields) => Fields) => {
      for (const record of list.all()) if (String(record.id) !== id) list.put(how(record))
    }
    const followed = (after: Fields) => follow?.(after, shown, layer, { ...list, put: list.add, changeOthers }) ?? after
    // a record that could not be deleted is there, whatever the user wished
    if (layer.operation === 'delete' && layer.status !== 'failed') {
      if (shown) list.drop(shown)
    } else if (layer.operation === 'read' && shown) list.put(layer.data)
    else if (shown && !isNew) list.put(followed(outcomeOf(layer, shown, apply)))
    else if (!shown && isNew) {
      const record = outcomeOf(layer, undefined, undefined)
      if (!admits || admits(record)) list.add(layer.operation === 'create' ? followed(record) : record)
    }
  }
  return order ? list.all().sort(order) : list.all()
}

const formerOf = ({ former }: Layer, id: string) => former && { ...former, id: Number(id) || id }
/** Whether somebody wrote in a record, or only ticked or moved it: by a text it comes back. */
export const bringsBack = ({ operation, isEvent, data, before = {} }: Layer, { isByHand }: Overlay) =>
  operation === 'update' &&
  !isEvent &&
  Object.entries(data).some(
    ([name, value]) => isByHand?.(name) && (!(name in before) || isEdit(before, { [name]: value })),
  )
