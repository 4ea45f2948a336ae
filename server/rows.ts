// How the records of a kind are kept, and found again.
import type { UserStats } from '#core/experience'
import { declaredKinds } from '#core/kinds'
import type { Fields, Paged } from '#core/value'
import { type Db, Sql, sql } from './database'
import { dateTime, type Field, flag, id, list, number, record, type Shape, text, whole } from './fields'
import { isShown } from './hidden'
import { type Audience, kinds, type Match, type Options, type Reader, type Row } from './kinds'
import { localTime, type Owner } from './owner'
import { paging, placeOf } from './paging'
import { prepareTable } from './table'

export const tempId = text(100)
export const replaced = list(
  record({ field: text(50), text: text(Infinity), at: number, deviceId: text(200) }),
  200,
).or(null)

export const nameOf = (name: string) => new Sql(`"${name}"`)
export const join = (pieces: Sql[], by: string) =>
  new Sql(
    pieces.map(piece => piece.text).join(by),
    pieces.flatMap(piece => piece.values),
  )
/** Records that are read at once of a long list; some hold long texts. */
const few = 50
const dbOf = (who: Owner | Reader) => ('reader' in who ? who.reader : who).db
/** LIKE reads % and _ as wildcards; here they are what the user typed. */
const containing = (word: string) => `%${word.replace(/[\\%_]/g, '\\$&')}%`

/** The records of a kind as the database keeps them, and as they are read. */
export class Rows<S extends Shape> {
  protected readonly table: Sql
  /** The table as it reads, of encrypted kinds too. */
  private readonly readable: Sql
  private readonly columns: [string, Field<unknown>][]
  private readonly names: Sql
  /** What is written of a record. */
  protected readonly kept: Sql
  private readonly order: Sql
  /** Leaves out what went with its whole. */
  private readonly isThere: Sql

  constructor(
    readonly kind: string,
    readonly fields: S,
    protected readonly options: Options<S>,
  ) {
    this.table = nameOf(kind)
    const kept = options.offline ? { version: whole, tempId, replaced } : {}
    const time = options.isValued ? whole : dateTime
    this.columns = Object.entries({ ...fields, createTime: time, updateTime: time, ...kept })
    this.names = join(
      this.columns.map(([name]) => nameOf(name)),
      ', ',
    )
    this.kept = options.offline ? sql`${this.names}, written` : this.names
    const opened = this.columns.map(([name]) => sql`opened(${nameOf(name)}) AS ${nameOf(name)}`)
    const { newest } = declaredKinds.get(kind) ?? {}
    this.order = options.order ?? (newest ? sql`${nameOf(newest)} DESC, id DESC` : sql`id DESC`)
    this.isThere = Object.values(fields).some(({ parent }) => parent) ? isShown(kind) : sql`TRUE`
    this.readable = options.encrypted ? sql`(SELECT id, owner, ${join(opened, ', ')} FROM ${this.table})` : this.table
  }

  /** Makes the table, or brings it to today's form: new fields find their place beside yesterday's records. */
  prepare(db: Db) {
    const columns = this.columns.map(([name, { column, subject }]) => [
      name,
      subject
        ? `INTEGER REFERENCES "${subject}" ON DELETE CASCADE`
        : ({ FLAG: 'INTEGER', JSON: 'TEXT' }[column as string] ?? column),
    ])
    const { index = [], unique = [], steps = [], offline: isNoted = false, encrypted } = this.options
    if (isNoted) columns.push(['written', 'TEXT'])
    const names = Object.entries(this.fields).filter(([, { parent, tie }]) => parent || tie?.copies)
    const indexed = [...index, ...names.map(([name]) => name), ...(isNoted && !encrypted ? ['tempId'] : [])]
    prepareTable(db, this.kind, {
      columns: Object.fromEntries(columns),
      index: indexed,
      unique,
      subjects: Object.keys(this.fields).filter(name => this.fields[name]!.subject),
      steps,
      isNoted,
      hears: this.audience?.hears,
    })
  }

  get isNote() {
    return !!this.options.isNote
  }

  /** Who sees these records beside their makers. */
  get audience(): Audience | undefined {
    const { shared } = this.options
    return shared && (shared.with ?? this.audienceOfWhole())
  }

  private audienceOfWhole(): Audience {
    const named = Object.entries(this.fields).map(([name, { parent, subject }]) => ({ name, kind: parent ?? subject }))
    const { name = '', kind = '' } = named.find(({ kind }) => kind && kind !== this.kind) ?? {}
    const whole = kinds.get(kind)
    if (!whole?.audience) throw new Error(`"${this.kind}" doesn't say who shares its records`)
    const { hears, isPublic } = whole.audience
    return {
      ...(isPublic && { isPublic }),
      sees: (reader, toWrite) =>
        sql`${nameOf(name)} IN (SELECT id FROM ${nameOf(kind)} WHERE ${whole.visible(reader, toWrite)})`,
      hears: (row, joins) => hears(`"${kind}"`, `${joins} JOIN "${kind}" ON "${kind}".id = ${row}."${name}"`),
    }
  }

  /** The rows that someone sees, or may help to write. */
  visible(reader: Reader, toWrite: boolean): Sql {
    const others = this.audience?.sees(reader, toWrite) ?? sql`FALSE`
    const all = reader.group === undefined ? sql`(owner = ${reader.reader.id} OR ${others})` : others
    return sql`${all} AND ${this.isThere}`
  }

  /** Drops what has outlived its days, wherever its owner lives: by the clocks that are the last to get there. */
  tidy(db: Db, at: number) {
    const { days } = this.options
    if (!days) return
    const first = localTime(at - days * 86_400_000, 'Etc/GMT+12')
    db.run(sql`DELETE FROM ${this.table} WHERE updateTime < ${first}`)
  }

  private conditions(who: Owner | Reader, where: Sql | Match<S>) {
    const matches = Object.entries(where instanceof Sql ? {} : where).map(([name, value]) =>
      Array.isArray(value) ? sql`${nameOf(name)} IN ${value}` : sql`${nameOf(name)} IS ${value}`,
    )
    const whose = 'reader' in who ? this.visible(who, false) : sql`owner = ${who.id} AND ${this.isThere}`
    return join([whose, ...(where instanceof Sql ? [sql`(${where})`] : matches)], ' AND ')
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

  protected encode(row: Fields) {
    const values = this.columns.map(([name, { column }]) => {
      const value = row[name] ?? null
      if (column === 'JSON' && value !== null) return JSON.stringify(value)
      return typeof value === 'boolean' ? Number(value) : value
    })
    const { encrypted, offline } = this.options
    const places = this.columns.map(() => (encrypted ? 'sealed(?)' : '?'))
    if (!offline) return new Sql(places.join(), values)
    return new Sql([...places, '?'].join(), [...values, row.written ? JSON.stringify(row.written) : null])
  }

  /** What a reader is told of a record beside it, and which fields of other people's he isn't told. */
  private seenBy({ reader }: Reader) {
    const { members, shows = Object.keys(this.fields) } = this.options.shared ?? {}
    const mayWrite = members ? this.visible({ reader }, true) : sql`FALSE`
    const sharedAs = sql`CASE WHEN owner = ${reader.id} THEN NULL WHEN ${mayWrite} THEN 'member' ELSE 'reader' END`
    const hidden = Object.keys(this.fields).filter(name => !shows.includes(name))
    return { columns: sql`owner AS userId, ${sharedAs} AS sharedAs, `, hidden }
  }

  /** All records of the owner, or those that match. */
  find(who: Owner | Reader, where: Sql | Match<S> = {}, { order = this.order, limit = -1, offset = 0 } = {}): Row<S>[] {
    const { columns, hidden } = 'reader' in who ? this.seenBy(who) : { columns: sql``, hidden: [] }
    return dbOf(who)
      .all<Fields>(
        sql`SELECT id, ${columns}${this.names} FROM ${this.readable} WHERE ${this.conditions(who, where)}
          ORDER BY ${order} LIMIT ${limit} OFFSET ${offset}`,
      )
      .map(stored => {
        const row = this.decode(stored)
        if (!row.sharedAs) return row
        for (const name of hidden) delete (row as Fields)[name]
        // whoever may write a text finds there what became of his
        const open = row.sharedAs === 'member' ? (this.options.shared?.members ?? []) : []
        if (row.replaced) row.replaced = row.replaced.filter(({ field }) => open.some(name => name === field))
        return row
      })
  }

  /** The newest that matches. A list's own order would keep the database from using the index that finds it. */
  first(who: Owner | Reader, where: Sql | Match<S> = {}): Row<S> | undefined {
    return this.find(who, where, { order: sql`id DESC`, limit: 1 })[0]
  }

  /** The ids of what `find` finds. */
  ids(who: Owner | Reader, where: Sql | Match<S> = {}, { order = this.order } = {}): number[] {
    const found = sql`SELECT id FROM ${this.readable} WHERE ${this.conditions(who, where)} ORDER BY ${order}`
    return dbOf(who)
      .all<{ id: number }>(found)
      .map(({ id }) => id)
  }

  /** What `find` finds, read a few at a time and each as it is then: so a long answer is read while it is sent. */
  *each(who: Owner | Reader, where: Sql | Match<S> = {}, { order = this.order } = {}): Generator<Row<S>> {
    const matching = this.conditions(who, where)
    const ids = this.ids(who, where, { order })
    for (let i = 0; i < ids.length; i += few)
      yield* this.find(who, sql`${matching} AND id IN ${ids.slice(i, i + few)}`, { order })
  }

  count(who: Owner | Reader, where: Sql | Match<S> = {}) {
    const found = sql`SELECT count(*) AS count FROM ${this.readable} WHERE ${this.conditions(who, where)}`
    return dbOf(who).get<{ count: number }>(found)?.count ?? 0
  }

  figures(owner: Owner): Partial<UserStats> {
    const { counts = {} } = this.options
    return Object.fromEntries(Object.entries(counts).map(([figure, where]) => [figure, this.count(owner, where)]))
  }

  /** What a list may be asked for: `list` and `page` take it as it comes. */
  get asked(): Shape {
    const { filters = [], search = {} } = this.options
    return {
      ...Object.fromEntries(filters.map(name => [name, this.fields[name]!.or(null)])),
      ...Object.fromEntries((this.options.shared?.with?.groups ?? []).map(name => [name, id.or(null)])),
      ...Object.fromEntries(Object.keys(search).map(word => [word, text(100)])),
      ...paging,
      ...(this.options.offline && { since: whole, all: flag }),
    }
  }

  protected matching(asked: Fields) {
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

  /** Nothing was asked for but the list. */
  protected isWhole({ pageNo, pageSize: _size, since: _since, all: _all, ...asked }: Fields) {
    return !pageNo && Object.values(asked).every(value => value === null || value === '')
  }

  /** Of those among which it looks, all unless told otherwise. */
  page(who: Owner | Reader, asked: Fields, among = sql`TRUE`): Paged<Row<S>> {
    const where = sql`${this.matching(asked)} AND ${among}`
    const { limit, offset } = placeOf({ pageNo: Number(asked.pageNo), pageSize: Number(asked.pageSize) }, 200)
    // sorted by what the order needs, not with all that the records hold
    const ids = sql`SELECT id FROM ${this.readable} WHERE ${this.conditions(who, where)}
      ORDER BY ${this.order} LIMIT ${limit} OFFSET ${offset}`
    return { list: this.find(who, sql`id IN (${ids})`), total: this.count(who, where) }
  }
}
