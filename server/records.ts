// Kinds of records: what is declared here gives each kind its table, its reads and writes, and its usual routes.
import { verdict } from '#core/change'
import type { DateTime } from '#core/date'
import type { UserStats } from '#core/experience'
import { type Fields, isRecord, type Paged } from '#core/value'
import { type Db, Sql, sql } from './database'
import { anything, dateTime, Field, id, readAll, type Shape, text, type Values, whole } from './fields'
import { isNewer, isUnread, setWritten, sign, versionAt, type Written, writtenOf } from './newer'
import { localTime, type Owner } from './owner'
import { refuse } from './refusal'
import { type Routes, routes } from './routes'
import { prepareTable } from './table'

interface Stored {
  id: number
  createTime: DateTime
  updateTime: DateTime
  /** Of the kinds that go to the trash: rises with each write. */
  version?: number
  /** The id under which the device that made the record shows it until it hears of the server's. */
  tempId?: string
}
export type Row<S> = Values<S> & Stored
/** Values that all must match; a list stands for any of its values. */
type Match<S> = { [K in keyof Row<S>]?: Row<S>[K] | Row<S>[K][] }
type Name<S> = keyof S & string

interface Options<S> {
  /** How lists are sorted: the newest first, if nothing is said. */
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
   * Deleted records go to the trash, under this number: 1 tasks, 2 memos, 3 countdowns, 4 goals, 5 diaries, 6 courses,
   * 7 bookkeeping, 8 periods, 9 settings.
   */
  trash?: number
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
  /** Runs after each write, in the same transaction: without `now` the record is gone, without `before` it is new. */
  changed?(owner: Owner, now: Row<S> | undefined, before: Row<S> | undefined): void
}

const tempId = text(100)
const missing = '记录不存在或已删除'

const nameOf = (name: string) => new Sql(`"${name}"`)
const join = (pieces: Sql[], by: string) =>
  new Sql(
    pieces.map(piece => piece.text).join(by),
    pieces.flatMap(piece => piece.values),
  )
/** Records that are read at once of a long list; some hold long texts. */
const few = 25
/** LIKE reads % and _ as wildcards; here they are what the user typed. */
const containing = (word: string) => `%${word.replace(/[\\%_]/g, '\\$&')}%`

/** Any kind, whatever its fields. */
export interface AnyRecords {
  readonly kind: string
  readonly fields: Shape
  readonly sent: Field<object>
  prepare(db: Db): void
  tidy(db: Db, at: number): void
  find(owner: Owner, where?: Sql, how?: { order?: Sql; limit?: number }): Stored[]
  create(owner: Owner, values: object): number
  get(owner: Owner, id: number): Stored
  update(owner: Owner, id: number, values: object): Stored
  remove(owner: Owner, id: number): true
  takeParts(owner: Owner, parent: string, id: number): Removed[]
  insert(owner: Owner, row: Fields): number
  clear(owner: Owner): void
  figures(owner: Owner): Partial<UserStats>
}
export const kinds = new Map<string, AnyRecords>()

export class Records<S extends Shape> {
  private readonly table: Sql
  /** The table as it reads, of encrypted kinds too. */
  private readonly readable: Sql
  private readonly columns: [string, Field<unknown>][]
  private readonly names: Sql

  constructor(
    readonly kind: string,
    readonly fields: S,
    private readonly options: Options<S>,
  ) {
    this.table = nameOf(kind)
    const kept = options.trash ? { version: whole, tempId } : {}
    this.columns = Object.entries({ ...fields, createTime: dateTime, updateTime: dateTime, ...kept })
    this.names = join(
      this.columns.map(([name]) => nameOf(name)),
      ', ',
    )
    const opened = this.columns.map(([name]) => sql`opened(${nameOf(name)}) AS ${nameOf(name)}`)
    this.readable = options.encrypted ? sql`(SELECT id, owner, ${join(opened, ', ')} FROM ${this.table})` : this.table
  }

  /** Makes the table, or brings it to today's form: new fields find their place beside yesterday's records. */
  prepare(db: Db) {
    const columns = this.columns.map(([name, { column }]) => [
      name,
      { FLAG: 'INTEGER', JSON: 'TEXT' }[column as string] ?? column,
    ])
    if (this.options.trash) columns.push(['written', 'TEXT'])
    const { index = [], unique = [], steps = [] } = this.options
    const parents = Object.keys(this.fields).filter(name => this.fields[name]?.parent)
    prepareTable(db, this.kind, { columns: Object.fromEntries(columns), index: [...index, ...parents], unique, steps })
  }

  /** Drops what has outlived its days. */
  tidy(db: Db, at: number) {
    const { days } = this.options
    if (days) db.run(sql`DELETE FROM ${this.table} WHERE updateTime < ${localTime(at - days * 86_400_000, 'UTC')}`)
  }

  private conditions(owner: Owner, where: Sql | Match<S>) {
    const matches = Object.entries(where instanceof Sql ? {} : where).map(([name, value]) =>
      Array.isArray(value) ? sql`${nameOf(name)} IN ${value}` : sql`${nameOf(name)} IS ${value}`,
    )
    return join([sql`owner = ${owner.id}`, ...(where instanceof Sql ? [sql`(${where})`] : matches)], ' AND ')
  }

  private decode(stored: Fields) {
    for (const [name, { column, initial }] of this.columns) {
      const value = stored[name] ?? null
      if (value === null) stored[name] = initial
      else if (column === 'FLAG') stored[name] = value === 1
      else if (column === 'JSON') stored[name] = JSON.parse(String(value))
    }
    return stored as Row<S>
  }

  private encode(row: Fields) {
    const values = this.columns.map(([name, { column }]) => {
      const value = row[name] ?? null
      const stored = sql`${column === 'JSON' && value !== null ? JSON.stringify(value) : value}`
      return this.options.encrypted ? sql`sealed(${stored})` : stored
    })
    return join(values, ', ')
  }

  /** All records of the owner, or those that match. */
  find(
    owner: Owner,
    where: Sql | Match<S> = {},
    { order = this.options.order, limit = -1, offset = 0 } = {},
  ): Row<S>[] {
    return owner.db
      .all<Fields>(
        sql`SELECT id, ${this.names} FROM ${this.readable} WHERE ${this.conditions(owner, where)}
          ORDER BY ${order ?? sql`id DESC`} LIMIT ${limit} OFFSET ${offset}`,
      )
      .map(stored => this.decode(stored))
  }

  /** The newest that matches. A list's own order would keep the database from using the index that finds it. */
  first(owner: Owner, where: Sql | Match<S> = {}): Row<S> | undefined {
    return this.find(owner, where, { order: sql`id DESC`, limit: 1 })[0]
  }

  /** What `find` finds, read a few at a time and each as it is then: so a long answer is read while it is sent. */
  *each(
    owner: Owner,
    where: Sql | Match<S> = {},
    { order = this.options.order ?? sql`id DESC` } = {},
  ): Generator<Row<S>> {
    const matching = this.conditions(owner, where)
    const found = owner.db.all<{ id: number }>(sql`SELECT id FROM ${this.readable} WHERE ${matching} ORDER BY ${order}`)
    const ids = found.map(({ id }) => id)
    for (let i = 0; i < ids.length; i += few)
      yield* this.find(owner, sql`${matching} AND id IN ${ids.slice(i, i + few)}`, { order })
  }

  count(owner: Owner, where: Sql | Match<S> = {}) {
    const found = sql`SELECT count(*) AS count FROM ${this.readable} WHERE ${this.conditions(owner, where)}`
    return owner.db.get<{ count: number }>(found)?.count ?? 0
  }

  figures(owner: Owner): Partial<UserStats> {
    const { counts = {} } = this.options
    return Object.fromEntries(Object.entries(counts).map(([figure, where]) => [figure, this.count(owner, where)]))
  }

  /** Of kinds that each owner has one record of: that one, made when it is first asked for. */
  own(owner: Owner): Row<S> {
    return this.first(owner) ?? this.get(owner, this.create(owner, {}))
  }

  /** The owner's record with this id; one that isn't there, or is someone else's, ends the request. */
  get(owner: Owner, id: number): Row<S> {
    return this.first(owner, sql`id = ${id}`) ?? refuse(missing)
  }

  /** The new record's id. */
  create(owner: Owner, values: Partial<Values<S>> & { createTime?: DateTime | null; tempId?: string }): number {
    const { createTime, tempId } = values
    const row: Fields = {
      // written without a network, and sent later
      createTime: createTime && createTime < owner.now ? createTime : owner.now,
      updateTime: owner.now,
      version: versionAt(owner),
      tempId,
    }
    for (const [name, field] of Object.entries(this.fields))
      row[name] = values[name] ?? field.read(values[name], owner.zone)
    this.checkParents(owner, row)
    return this.insert(owner, { ...row, ...this.options.derive?.(owner, row as Row<S>, undefined) })
  }

  /** Writes a record as it stands: a new one, or one that had been taken out, under its old id. */
  insert(owner: Owner, row: Fields) {
    const { lastInsertRowid } = owner.db.run(
      sql`INSERT INTO ${this.table} (id, owner, ${this.names}) VALUES (${row.id ?? null}, ${owner.id}, ${this.encode(row)})`,
    )
    const id = Number(lastInsertRowid)
    if (row.written) setWritten(owner, this.table, id, row.written as Written)
    this.tell(owner, this.get(owner, id), undefined)
    return id
  }

  private tell(owner: Owner, now: Row<S> | undefined, before: Row<S> | undefined) {
    this.options.changed?.(owner, now, before)
  }

  /**
   * What a device writes into a record: of two writes to a field the newer one counts, whichever comes first, and a text
   * brings a deleted record back. Answers whether the record is there.
   */
  write(owner: Owner, id: number, values: Partial<Values<S>>) {
    if (!this.first(owner, sql`id = ${id}`) && !this.bringBack(owner, id, values)) return false
    const written = this.options.trash ? writtenOf(owner, this.table, id) : {}
    const newer = Object.entries(values).filter(([name]) => isNewer(owner, written[name]))
    return !!this.update(owner, id, Object.fromEntries(newer) as Partial<Values<S>>)
  }

  private bringBack(owner: Owner, id: number, values: Partial<Values<S>>) {
    const texts = Object.keys(values).filter(name => this.fields[name]?.isWritten)
    if (!texts.length) refuse(missing, verdict.gone)
    const isIt = sql`dataType = ${this.options.trash ?? 0} AND json_extract(rows, '$[0].row.id') = ${id}`
    const entry = trash.first(owner, isIt) ?? refuse(missing, verdict.homeless)
    const { written = {} } = (entry.rows as { row: { written?: Written } }[])[0]!.row
    const isBack = texts.some(name => isNewer(owner, written[name]))
    return isBack && restore(owner, entry.id)
  }

  /** Devices are told when a record is gone: they keep a copy. */
  known(owner: Owner, id: number) {
    return this.first(owner, sql`id = ${id}`) ?? refuse(missing, verdict.gone)
  }

  /** A device's deletion gives way to a text that it doesn't know of. */
  discard(owner: Owner, id: number) {
    this.known(owner, id)
    const written = Object.entries(this.options.trash ? writtenOf(owner, this.table, id) : {})
    if (written.some(([name, last]) => this.fields[name]?.isWritten && isUnread(owner, last)))
      refuse('另一台设备刚改过它，已为你保留', verdict.unread)
    return this.remove(owner, id)
  }

  /** Changes what is given and keeps the rest. */
  update(owner: Owner, id: number, values: Partial<Values<S>>): Row<S> {
    const before = this.get(owner, id)
    const given = Object.entries(values).filter(([name, value]) => name in this.fields && value !== undefined)
    this.checkParents(owner, Object.fromEntries(given))
    const now: Row<S> = { ...before, ...Object.fromEntries(given), updateTime: owner.now }
    Object.assign(now, this.options.derive?.(owner, now, before))
    if (this.options.trash) {
      now.version = versionAt(owner, before.version)
      sign(owner, this.table, id, Object.keys(Object.fromEntries(given)), now.version)
    }
    owner.db.run(sql`UPDATE ${this.table} SET (${this.names}) = (${this.encode(now)}) WHERE id = ${id}`)
    this.tell(owner, now, before)
    return now
  }

  /** A part can only join a record of the same owner. */
  private checkParents(owner: Owner, row: Fields) {
    for (const [name, value] of Object.entries(row))
      if (value !== null) this.fields[name]?.parent?.get(owner, Number(value))
  }

  /** Deletes a record with its parts; where the kind says so, they wait in the trash. */
  remove(owner: Owner, id: number): true {
    const row = this.get(owner, id)
    const rows = this.takeOut(owner, row)
    const { trash: dataType, title, encrypted } = this.options
    const dataTitle = encrypted ?? title?.(row) ?? String(row.title ?? '')
    if (dataType) trash.create(owner, { dataType, dataTitle: dataTitle.slice(0, 100), rows })
    return true
  }

  /** Deletes a record past the trash. */
  drop(owner: Owner, id: number) {
    this.takeOut(owner, this.get(owner, id))
  }

  private takeOut(owner: Owner, row: Row<S>): Removed[] {
    const parts = [...kinds.values()].flatMap(kind => kind.takeParts(owner, this.kind, row.id))
    const written = this.options.trash && writtenOf(owner, this.table, row.id)
    owner.db.run(sql`DELETE FROM ${this.table} WHERE id = ${row.id}`)
    this.tell(owner, undefined, row)
    const kept = this.options.encrypted ? { id: row.id, sealed: owner.db.vault.seal(row) } : row
    return [{ kind: this.kind, row: { ...kept, ...(written && { written }) } }, ...parts]
  }

  /** Takes out what is a part of a record of another kind. */
  takeParts(owner: Owner, parent: string, id: number): Removed[] {
    return Object.entries(this.fields)
      .filter(([, field]) => field.parent?.kind === parent)
      .flatMap(([name]) => this.find(owner, sql`${nameOf(name)} = ${id}`).flatMap(part => this.takeOut(owner, part)))
  }

  /** Drops all that an owner has, and tells nobody: he is leaving. */
  clear(owner: Owner) {
    owner.db.run(sql`DELETE FROM ${this.table} WHERE owner = ${owner.id}`)
  }

  /** What the app sends to create or change a record: only what was sent, and of that only what it may write. */
  readonly sent = new Field<Partial<Values<S>> & { id?: number; createTime?: DateTime | null; tempId?: string }>(
    'JSON',
    (value, zone) => {
      if (!isRecord(value)) return undefined
      const shape = { ...this.fields, id, createTime: dateTime, tempId }
      const sent = Object.entries(shape).filter(([name, field]) => !field.isLocked && value[name] !== undefined)
      return readAll(Object.fromEntries(sent), value, zone) as Partial<Values<S>>
    },
    {},
  )

  /** What a list may be asked for: `list` and `page` take it as it comes. */
  get asked(): Shape {
    const { filters = [], search = {} } = this.options
    return {
      ...Object.fromEntries(filters.map(name => [name, this.fields[name]!.or(null)])),
      ...Object.fromEntries(Object.keys(search).map(word => [word, text(100)])),
      pageNo: whole,
      pageSize: whole.or(10),
    }
  }

  private matching(asked: Fields) {
    const { filters = [], search = {} } = this.options
    return join(
      [
        sql`TRUE`,
        ...filters.filter(name => asked[name] != null).map(name => sql`${nameOf(name)} = ${asked[name]}`),
        ...Object.entries(search)
          .filter(([word]) => asked[word])
          .map(([word, names]) => {
            const pattern = containing(String(asked[word]))
            return sql`(${join(
              names.map(name => sql`${nameOf(name)} LIKE ${pattern} ESCAPE '\\'`),
              ' OR ',
            )})`
          }),
      ],
      ' AND ',
    )
  }

  page(owner: Owner, asked: Fields): Paged<Row<S>> {
    const where = this.matching(asked)
    const limit = Math.min(Math.max(Number(asked.pageSize), 1), 200)
    const offset = (Math.max(Number(asked.pageNo), 1) - 1) * limit
    return { list: this.find(owner, where, { limit, offset }), total: this.count(owner, where) }
  }

  /** All at once or, asked for a page, that page. */
  list(owner: Owner, asked: Fields): Iterable<Row<S>> | Paged<Row<S>> {
    return asked.pageNo ? this.page(owner, asked) : this.each(owner, this.matching(asked))
  }

  /** The calls that most kinds answer. */
  get crud(): Routes {
    const reads = [this.kind]
    const detail = {
      reads,
      query: { id },
      run: ({ user, query }: { user: Owner; query: { id: number } }) => this.known(user, query.id),
    }
    return routes('', {
      'GET /list': { reads, query: this.asked, run: ({ user, query }) => this.list(user, query) },
      'GET /page': { reads, query: this.asked, run: ({ user, query }) => this.page(user, query) },
      'GET /detail': detail,
      'GET /get': detail,
      'POST /create': { body: this.sent, run: ({ user, body }) => this.create(user, body) },
      'PUT /update': { body: this.sent, run: ({ user, body }) => this.write(user, body.id ?? 0, body) },
      'DELETE /delete': { query: { id }, run: ({ user, query }) => this.discard(user, query.id) },
    })
  }
}

/** Declares a kind of record. Those that devices keep a copy of are called as in `DataType` (core/change.ts). */
export function records<const S extends Shape>(kind: string, fields: S, options: Options<S> = {}) {
  // a module that is edited while the server runs declares its kinds again
  if (kinds.has(kind) && !import.meta.hot) throw new Error(`Two kinds of records are called "${kind}"`)
  const declared = new Records(kind, fields, options)
  kinds.set(kind, declared)
  return declared
}

interface Removed {
  kind: string
  row: Fields
}

export const trashDays = 30
export const trash = records(
  'trash',
  { dataType: whole, dataTitle: text(100), rows: anything(Infinity) },
  { filters: ['dataType'], days: trashDays },
)

/** Puts a deleted record back where it was, with its parts. */
export function restore(owner: Owner, entry: number) {
  const { rows } = trash.get(owner, entry)
  for (const { kind, row } of rows as Removed[]) {
    const { sealed, ...rest } = row
    kinds.get(kind)?.insert(owner, sealed ? { ...rest, ...owner.db.vault.open(String(sealed)) } : row)
  }
  return trash.remove(owner, entry)
}
