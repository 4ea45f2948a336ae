// What a kind of records may declare, and all the kinds there are.
import type { DateTime } from '#core/date'
import type { UserStats } from '#core/experience'
import type { Fields, Id } from '#core/value'
import type { Db, Sql } from './database'
import type { Field, Shape, Values } from './fields'
import type { Owner } from './owner'

interface Stored {
  id: number
  createTime: DateTime
  updateTime: DateTime
  /** Of the kinds that devices write offline: rises with each write. */
  version?: number
  /** The id under which the device that made the record shows it until it hears of the server's. */
  tempId?: string
}
export type Row<S> = Values<S> & Stored
/** Values that all must match; a list stands for any of its values. */
export type Match<S> = { [K in keyof Row<S>]?: Row<S>[K] | Row<S>[K][] }
type Name<S> = keyof S & string

export interface Options<S> {
  /** How lists are sorted: the newest first, if nothing is said. Devices have to know theirs: see core/kinds. */
  order?: Sql
  /** The fields by whose value a list can be asked for. */
  filters?: Name<S>[]
  /** The words by which a list can be searched, each with the fields that it may stand in. */
  search?: Record<string, Name<S>[]>
  /** Fields that are often looked up. */
  index?: Name<S>[]
  /** Fields in which no two records of one owner are alike. */
  unique?: Name<S>[]
  /**
   * Devices keep these records and write them without a network: of each field it is known which write is the newer, lists
   * tell what has changed, and what is deleted goes to the trash. Such a kind declares itself in core/kinds, too.
   */
  offline?: true
  /** Fields of which no two records have the same together: to make such a record again answers the one that is there. */
  one?: Name<S>[]
  /** Makes what a new user finds. It is called each time before records are looked for: see `makeOnce`. */
  makeFirst?(owner: Owner): void
  /** What lists and details tell of a record beside its own fields: it follows from other records. */
  tells?(owner: Owner, row: Row<S>): object
  /** What the trash calls a record. */
  title?(row: Row<S>): string
  /**
   * Encrypts every value, in the trash and among the kept answers too; the trash calls each record by this word. The
   * database reads them only to sort and filter a user's few hundred: not with `index`, `unique` or `days`.
   */
  encrypted?: string
  /** What the user's figures count of this kind: `{ completed: { status: 2 } }`. */
  counts?: { [Figure in keyof UserStats]?: Sql | Match<S> }
  /**
   * What brings older records to today's form: each step runs once, after new fields have their columns and before
   * `unique` holds. A renamed field takes its old column's values. Steps are added at the end and never taken away.
   */
  steps?: ((db: Db) => void)[]
  /** Records are dropped for good when nothing has changed them for so many days. */
  days?: number
  /** Fields that follow from the others: laid over each record before it is written. */
  derive?(
    owner: Owner,
    now: Values<S> & { createTime: DateTime },
    before: Row<S> | undefined,
  ): Partial<Values<S> & { createTime: DateTime }>
}

/** A deleted record on its way to the trash, as it was. */
export interface Removed {
  kind: string
  row: Fields
}

/** Any kind, whatever its fields. */
export interface AnyRecords {
  readonly kind: string
  readonly fields: Shape
  readonly sent: Field<object>
  idOf(owner: Owner, name: Id): number | undefined
  same(owner: Owner, record: Fields): number | undefined
  prepare(db: Db): void
  tidy(db: Db, at: number): void
  find(owner: Owner, where?: Sql, how?: { order?: Sql; limit?: number }): Stored[]
  create(owner: Owner, values: object): number
  get(owner: Owner, id: number): Stored
  update(owner: Owner, id: number, values: object): Stored
  remove(owner: Owner, id: number): true
  drop(owner: Owner, id: number): void
  takeParts(owner: Owner, parent: string, id: number): Removed[]
  follow(owner: Owner, tied: string, before: Fields, now: Fields): void
  insert(owner: Owner, row: Fields): number
  clear(owner: Owner): void
  figures(owner: Owner): Partial<UserStats>
}
export const kinds = new Map<string, AnyRecords>()
