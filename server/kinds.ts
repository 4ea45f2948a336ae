// What a kind of records may declare, and all the kinds there are.
import type { Replaced } from '#core/change'
import type { DateTime } from '#core/date'
import type { UserStats } from '#core/experience'
import type { Fields, Id } from '#core/value'
import type { Db, Sql } from './database'
import type { Field, Shape, Values } from './fields'
import type { Signatures } from './newer'
import type { Owner } from './owner'

interface Stored {
  id: number
  createTime: DateTime
  updateTime: DateTime
  /** Of the kinds that devices write offline: rises with each write. */
  version?: number
  /** Texts that others took the place of unread, the latest at the end. */
  replaced?: Replaced[] | null
  /** The id under which the device that made the record shows it until it hears of the server's. */
  tempId?: string
  /** Only where somebody looks at what others share: whose record it is, and what he is to it, if it isn't his own. */
  userId?: number
  sharedAs?: 'member' | 'reader' | null
}
export type Row<S> = Values<S> & Stored
/** Values that all must match; a list stands for any of its values. */
export type Match<S> = { [K in keyof Row<S>]?: Row<S>[K] | Row<S>[K][] }
type Name<S> = keyof S & string

/** Someone who looks at what others share with him, beside his own or, where a group is named, in that alone. */
export interface Reader {
  reader: Owner
  group?: number
}

/** Who sees a record beside its maker. */
export interface Audience {
  /** The rows that a reader sees; `toWrite` leaves out where he may only look. */
  sees(reader: Reader, toWrite: boolean): Sql
  /**
   * SQL that selects, as `heard`, whose counts a write to a record raises: 0 is everybody, -5 the group 5. The record is
   * called `row` there: by a trigger (`NEW`), or as a table that `joins` brings in.
   */
  hears(row: string, joins: string): string
  /** Everybody hears of each change: what is the same for all may say that it follows from this kind (`reads`). */
  isPublic?: true
  /** Only of those records that say so in this field. */
  flag?: string
  /** By what a list is asked for that a group shares: `familyId`. */
  groups?: string[]
  /**
   * The marks by which others see a record, as far as its owner may set them: `isAsked` where he does so now, else the record
   * comes back from somewhere.
   */
  allowedMarks?(owner: Owner, now: Fields, before: Fields | undefined, kind: string, isAsked: boolean): Fields
}

/** Whoever shares records says what may be written to them, and by whom. All other fields are the server's alone. */
interface Sharing<S> {
  /** Without it: whoever sees what the record is a part of, or says something about. */
  with?: Audience
  maker: Name<S>[]
  /** Long things that only a record's detail tells, no list. */
  details?: Name<S>[]
  /** What others may write, too, unless they may only look. They work in the maker's name. */
  members?: Name<S>[]
  /** Lists in which they tick things off, and change nothing else: a task's steps, say. */
  ticks?: Name<S>[]
  /** What others see, if not all. */
  shows?: Name<S>[]
  /** What is told beside it: names, say. */
  tells?(reader: Owner, row: Row<S>): object
}

export interface Options<S> {
  /** Others see these records, too. */
  shared?: Sharing<S>
  /** How lists are sorted: the newest first, if nothing is said. Devices have to know theirs: see core/kinds. */
  order?: Sql
  /** The fields by whose value a list can be asked for. */
  filters?: Name<S>[]
  /** The words by which a list can be searched, each with the fields that it may stand in. */
  search?: Record<string, Name<S>[]>
  /** Fields that are often looked up. */
  index?: Name<S>[]
  /** What others are told of how many there are, and what their values come to, is counted at writing: see `figureOf`. */
  counted?: { by: Name<S>; sums?: Name<S>[] }
  /** Fields in which no two records of one owner are alike. */
  unique?: Name<S>[]
  /** Fields in which no two are alike together, of a kind that devices don't keep: see core/kinds. */
  one?: Name<S>[]
  /**
   * Devices keep these records and write them without a network: lists tell what has changed, and whatever is deleted goes
   * to the trash. Such a kind declares itself in core/kinds, too.
   */
  offline?: true
  /** Only the server reads them: that one changed is no news to anybody. */
  isNote?: true
  /** Worth something: see `valued`. */
  isValued?: true
  /** They come of what others do, and take none of their owner's room: or others could fill it. */
  byOthers?: true
  /**
   * How many one may own: more than anybody ever has, few enough to be read at once. Without it they are 120,000, or 100
   * where everybody sees them all.
   */
  most?: number
  /** Makes what a new user finds. It is called each time before records are looked for: see `makeOnce`. */
  makeFirst?(owner: Owner): void
  /** What lists and details tell of a record beside its own fields: it follows from other records. */
  tells?(owner: Owner, row: Row<S>): object
  /** What the trash calls a record. */
  title?(row: Row<S>): string
  /**
   * Encrypts every value, in the trash and among the kept answers too; the trash keeps this word in place of a title. The
   * database reads them only to sort and filter a user's few hundred: not with `index`, `unique` or `days`. They name no
   * files, which would lie open beside them.
   */
  encrypted?: string
  /**
   * Goes on while the key is missing: what is written then stands there open, and what was locked is passed over. Only for
   * what then tells of nothing that is encrypted itself.
   */
  outlivesKey?: true
  /** What the user's figures count of this kind: `{ completed: { status: 2 } }`. */
  counts?: { [Figure in keyof UserStats]?: Sql | Match<S> }
  /**
   * What brings older records to today's form: each step runs once, after new fields have their columns and before
   * `unique` holds. A renamed field takes its old column's values. Steps are added at the end and never taken away.
   */
  steps?: ((db: Db) => void)[]
  /** Records are dropped for good when nothing has changed them for so many days. */
  days?: number
  /**
   * What a backup calls these records; `false` where they aren't what people wrote for themselves, or stand in the backup
   * otherwise, as the settings do. It always holds what devices keep, by the name that core/kinds has for it.
   */
  backup?: string | false
  /** Fields that follow from the others: laid over each record before it is written. */
  derive?(
    owner: Owner,
    now: Values<S> & { createTime: DateTime },
    before: Row<S> | undefined,
  ): Partial<Values<S> & { createTime: DateTime }>
}

/** No kind is declared without saying whether it belongs to the backup. */
export type Declared<S> = Options<S> &
  ({ offline: true } | { isNote: true } | { isValued: true } | { backup: string | false })

/** A deleted record on its way to the trash, as it was. */
export interface Removed {
  kind: string
  row: Fields
}

/** What the trash keeps of it. */
export interface Deletion {
  id: number
  dataType: Id
  recordId: number
  /** Which one deleted it, and when. */
  device: string
  deletedAt: number
  /** The record, as it was. */
  rows: unknown
}

/** Any kind, whatever its fields. */
export interface AnyRecords {
  readonly kind: string
  readonly fields: Shape
  readonly isNote: boolean
  readonly isOffline: boolean
  readonly encrypted: string
  readonly most: number
  readonly backupLabel: string | undefined
  makeFirst(owner: Owner): void
  readonly sent: Field<object>
  idOf(owner: Owner, name: Id): number | undefined
  same(owner: Owner, record: Fields): number | undefined
  successorOf(owner: Owner, id: number): number | undefined
  prepare(db: Db): void
  tidy(db: Db, at: number): void
  readonly audience: Audience | undefined
  visible(reader: Reader, toWrite: boolean): Sql
  openedBy(open: (sealed: string) => unknown, stored: Fields): Stored
  find(who: Owner | Reader, where?: Sql, how?: { order?: Sql; limit?: number }): Stored[]
  each(who: Owner | Reader, where?: Sql, how?: { order?: Sql }): Iterable<Stored>
  count(who: Owner | Reader, where?: Sql): number
  create(owner: Owner, values: object): number
  get(owner: Owner, id: number): Stored
  told(owner: Owner, id: number): Fields
  update(owner: Owner, id: number, values: object, replaced?: Replaced[] | null): Stored
  remove(owner: Owner, id: number): true
  titleOf(row: Fields): string
  removeForGood(owner: Owner, id: number): true
  lacksWhole(owner: Owner, row: Fields): boolean
  partsOf(owner: Owner, whole: string, ids: number[]): number[]
  takeParts(owner: Owner, ids: number[], take: (kind: string, ids: number[]) => void): void
  tellOfParts(owner: Owner, entry: number, isGone: boolean): void
  checkNumber(owner: Owner): void
  renewCopies(owner: Owner, tied: string, before: Fields, now: Fields): void
  insert(owner: Owner, row: Fields): number
  placed(owner: Owner, row: Fields): Fields
  lastKnown(owner: Owner, id: Id): Fields | undefined
  recall(owner: Owner, id: number): void
  reopen(owner: Owner, id: number): Deletion[] | undefined
  reopenWholes(owner: Owner, row: Fields): Deletion[]
  wasHere(owner: Owner, id: number): boolean
  throwAway(owner: Owner, id: number, by?: Pick<Deletion, 'device' | 'deletedAt'>): true
  signaturesOf(owner: Owner, id: number): Signatures
  noteThere(owner: Owner, id: number): void
  hasUnread(owner: Owner, ids: number[], seen: (field: string) => number): boolean
  lostId(owner: Owner, name: unknown): number | undefined
  readonly device: { create(user: Owner, sent: object): number; update(user: Owner, name: Id, sent: object): boolean }
  figures(owner: Owner): Partial<UserStats>
}
export const kinds = new Map<string, AnyRecords>()
