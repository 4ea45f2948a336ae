import type { DataType } from '#core/change'
import type { Fields, Id } from '#core/value'
import { userChanged } from '@/marlo/seams'

/** The list of an offline-first store, for those who work on all of them. */
export interface RecordList {
  read(): readonly object[]
  /** Replaces the records; they are cleaned on the way. */
  replace(records: readonly Fields[]): unknown
  /** The server took a change that had waited: what was asked of it before is old, and a new record has its id now. */
  settle(tempId?: Id): void
  /** Fetches the list anew, quietly. */
  refresh(): Promise<unknown>
}

/** By kind; a store joins when it is first used. One that nobody has used holds nothing. */
export const recordLists = new Map<DataType, RecordList>()
userChanged.join(() => recordLists.clear())
