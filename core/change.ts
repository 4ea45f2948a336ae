// Changes that people made and the server doesn't know yet, and how a list looks with them.
import { type Fields, type Id, listOf } from './value'

/** The kinds of records that a change can be about. */
export const DataType = {
  TASK: 'task',
  MEMO: 'memo',
  GOAL: 'goal',
  COUNTDOWN: 'countdown',
  DIARY: 'diary',
  SCHEDULE: 'schedule',
  ACCOUNT: 'account',
  PERIOD: 'period',
  HABIT: 'habit',
  WORKSPACE: 'workspace',
  PAGE: 'page',
  BLOCK: 'block',
  DATABASE: 'database',
  PROPERTY: 'property',
  VIEW: 'view',
  TEMPLATE: 'template',
  FEATURE_REQUEST: 'feature_request',
  BUG_REPORT: 'bug_report',
  FORUM_POST: 'forum_post',
  SUPPORT_TICKET: 'support_ticket',
} as const
export const ChangeType = { CREATE: 'create', UPDATE: 'update', DELETE: 'delete' } as const
export const ChangeStatus = { PENDING: 'pending', SYNCING: 'syncing', FAILED: 'failed' } as const

/** The kinds that can be written without a network, by the plural names that requests and the sync know them by. */
export const syncedKinds: Readonly<Record<string, DataType>> = {
  tasks: 'task',
  memos: 'memo',
  countdowns: 'countdown',
  goals: 'goal',
  diaries: 'diary',
  schedules: 'schedule',
  accounts: 'account',
  periods: 'period',
}

export type DataType = (typeof DataType)[keyof typeof DataType]
export type ChangeType = (typeof ChangeType)[keyof typeof ChangeType]
export type ChangeStatus = (typeof ChangeStatus)[keyof typeof ChangeStatus]

/** What a writer hands over. */
export interface Change {
  dataType: DataType
  operation: ChangeType
  /** What the server would have been sent; `id` in it is the record's, perhaps a temporary one. */
  data: Fields
  /** Of creates: the id under which the record is shown until the server gives it one. */
  tempId?: string
}

export interface QueuedChange extends Change {
  id: string
  userId: Id | null
  timestamp: number
  deviceId: string
  status: ChangeStatus
  attempts: number
  createdAt: string
  syncStartedAt?: string
  error?: { message: string; shouldRetry: boolean } | null
  failedAt?: string | null
  retriedAt?: string
}

/** The record that a change is about, as text. */
export const recordOf = ({ tempId, data }: Change) => String(data.id ?? tempId ?? '')
export const isSameRecord = (change: Change, dataType: DataType, id: Id) =>
  change.dataType === dataType && recordOf(change) === String(id)

export const isStatusOnly = (data: Fields) => Object.keys(data).every(key => key === 'id' || key === 'status')
/** A status or a check-in touches one side of a record; every other change carries all of it. */
export const isPartial = ({ data }: Change) => Boolean(data.checkIn) || isStatusOnly(data)

export const isTempId = (id: unknown) => typeof id === 'string' && id.startsWith('temp_')

/** A mark on a shown record whose last change is not on the server: it waits, or the server refused it. */
export type SyncState = { syncState?: 'waiting' | 'refused'; syncError?: string }

/** A shown record without what only this device knows of it. */
export function withoutMarks(record: Fields): Fields {
  const { laidChanges: _laid, ...clean } = withoutState(record)
  return clean
}
const withoutState = ({ syncState: _state, syncError: _error, ...record }: Fields): Fields => record

interface Overlay {
  /** Waiting and refused changes of the list's kind, oldest first. */
  changes: readonly QueuedChange[]
  /** The server's id of a record that was made without a network. */
  realId: (id: Id) => Id
  /** How a change changes a record; without one, its data is laid over it. */
  apply?: ((record: Fields, change: Change) => Fields) | undefined
  /** Whether a record made meanwhile belongs into this list. */
  admits?: ((record: Fields) => boolean) | undefined
}

/** Lays what the user did over the records that were fetched, or that the device had kept. */
export function layChanges(records: readonly Fields[], { changes, realId, apply, admits }: Overlay): Fields[] {
  const created = new Set(changes.filter(change => change.operation === 'create').map(recordOf))
  const list = new Map<string, Fields>()
  for (const record of records) {
    const id = realId(record.id as Id)
    // a kept record that waits no longer and has no id of the server's is gone
    if (isTempId(id) && !created.has(String(id))) continue
    // most of thousands are taken as they are
    list.set(String(id), record.syncState || id !== record.id ? { ...withoutState(record), id } : record)
  }
  const added: [string, Fields][] = []
  for (const change of changes) {
    const id = recordOf(change)
    const refused = change.status === 'failed'
    const mark: SyncState = refused
      ? { syncState: 'refused', syncError: change.error?.message ?? '' }
      : { syncState: 'waiting' }
    const shown = list.get(id)
    if (change.operation === 'delete') {
      if (!refused)
        list.delete(id) // a record that the server keeps is there, whatever the user wished
      else if (shown) list.set(id, { ...shown, ...mark })
    } else if (shown) {
      // a record that was shown before has the change already: a check-in counts once
      const laid = listOf(shown.laidChanges)
      if (laid.includes(change.id)) list.set(id, { ...shown, ...mark })
      else {
        const changed = change.operation === 'update' && apply ? apply(shown, change) : { ...shown, ...change.data }
        list.set(id, { ...changed, id: shown.id, ...mark, laidChanges: [...laid, change.id] })
      }
    } else if (change.operation === 'create') {
      const record = { ...change.data, id: change.tempId ?? id, ...mark, laidChanges: [change.id] }
      if (!admits || admits(record)) {
        list.set(id, record)
        added.push([id, record])
      }
    }
  }
  // new ones stand in front, the newest first
  const front = added.reverse().flatMap(([id]) => {
    const record = list.get(id)
    list.delete(id)
    return record ? [record] : []
  })
  return [...front, ...list.values()]
}
