// How the records of a kind are kept, and found again.

import type { UserStats } from '#core/experience'
import { type DeclaredKind, declaredKinds } from '#core/kinds'
import type { Fields, Paged } from '#core/value'
import { localTime } from '#core/zone'
import { type Db, Sql, sql } from './database'
import { dateTime, type Field, flag, id, list, number, record, type Shape, text, whole } from './fields'
import { isShown } from './hidden'
import { type Audience, kinds, type Match, type Options, type Reader, type Row } from './kinds'
import { houseId, type Owner } from './owner'
import { paging, placeOf } from './paging'
import { prepareTable } from './table'

export const tempId = text(100)
/** Of no field a longer text can be typed. */
const longestText = 50_000
export const replaced = list(
  record({ field: text(50), text: text(longestText), at: number, deviceId: text(200) }),
  200,
).or(null)

/** The name of a table or a column, as SQL has it. */
export const quoted = (name: string) => new Sql(`"${name}"`)
/** As long as nobody knows whose an account is, nobody else sees what is in it, and it sees nothing of its groups. */
export const isSure = (userId: string) => new Sql(`NOT EXISTS (SELECT 1 FROM user WHERE id = ${userId} AND isUnsure)`)
export const join = (pieces: Sql[], by: string) =>
  new Sql(
    pieces.map(piece => piece.text).join(by),
    pieces.flatMap(piece => piece.values),
  )
/** So many records of a long list are read at once, at first and at most. Some hold thousands of days, others a word. */
const [few, many] = [5, 50]
/** Milliseconds that this may take. */
const moment = 2
interface How {
  order?: Sql
  limit?: number
  offset?: number
  /** Looks among these records alone. */
  ids?: number[]
  /** Lists leave out the long things that strangers show to everybody. */
  isList?: boolean
}
const dbOf = (who: Owner | Reader) => ('reader' in who ? who.reader : who).db

/** The records of a kind as the database keeps them, and as they are read. */
export class Rows<S extends Shape> {
  protected readonly table: Sql
  /** The table as it reads, of encrypted kinds too. */
  private readonly readable: Sql
  private readonly columns: [string, Field<unknown>][]
  private readonly names: Sql
  /** The columns that a write fills. */
  protected readonly kept: Sql
  private readonly order: Sql
  /** Leaves out parts whose whole lies in the trash: they are still in their tables. */
  protected readonly isThere: Sql

  /** What core/kinds says of it: devices go by that, too. */
  protected readonly declared: DeclaredKind
  /**
   * People write in them by hand: of each field it is known who wrote it when, a text that gave way unread stays beside its
   * record, and what they delete can be brought back.
   */
  protected readonly holdsTexts: boolean

  constructor(
    readonly kind: string,
    readonly fields: S,
    protected readonly options: Options<S>,
  ) {
    this.declared = declaredKinds.get(kind) ?? { label: '', icon: '', ...(options.one && { one: options.one }) }
    this.table = quoted(kind)
    this.holdsTexts = options.offline || Object.values(fields).some(({ isByHand }) => isByHand)
    const kept = { ...(options.offline && { version: whole, tempId }), ...(this.holdsTexts && { replaced }) }
    const time = options.isValued ? whole : dateTime
    this.columns = Object.entries({ ...fields, createTime: time, updateTime: time, ...kept })
    this.names = join(
      this.columns.map(([name]) => quoted(name)),
      ', ',
    )
    this.kept = this.holdsTexts ? sql`${this.names}, written` : this.names
    const opened = this.columns.map(([name]) => sql`opened(${quoted(name)}) AS ${quoted(name)}`)
    const { newest } = this.declared
    this.order = options.order ?? (newest ? sql`${quoted(newest)} DESC, id DESC` : sql`id DESC`)
    this.isThere = Object.values(fields).some(({ parent }) => parent) ? isShown(kind) : sql`TRUE`
    const isReadable = options.outlivesKey ? sql`isReadable(createTime)` : sql`TRUE`
    this.readable = options.encrypted
      ? sql`(SELECT id, owner, ${join(opened, ', ')} FROM ${this.table} WHERE ${isReadable})`
      : this.table
  }

  /** Makes the table, or brings it to today's form: new fields find their place beside yesterday's records. */
  prepare(db: Db) {
    const columns = this.columns.map(([name, { column, subject }]) => [
      name,
      subject
        ? `INTEGER REFERENCES "${subject}" ON DELETE CASCADE`
        : ({ FLAG: 'INTEGER', JSON: 'TEXT' }[column as string] ?? column),
    ])
    const { index = [], unique = [], steps = [], offline: isNoted = false, encrypted, shared, byOthers } = this.options
    const publicFlag = shared?.with?.flag
    if (this.holdsTexts) columns.push(['written', 'TEXT'])
    const wholes = Object.keys(this.fields).filter(name => this.fields[name]!.parent)
    const copied = Object.values(this.declared.copies ?? {}).map(([name]) => name)
    const indexed = [...index, ...wholes, ...copied, ...(isNoted && !encrypted ? ['tempId'] : [])]
    prepareTable(db, this.kind, {
      columns: Object.fromEntries(columns),
      index: indexed,
      unique,
      lookedUp: Object.keys(this.fields).filter(name => this.fields[name]!.subject || name === publicFlag),
      steps,
      isNoted,
      takesRoom: !byOthers,
      hears: this.audience?.hears,
      counted: this.options.counted,
    })
  }

  get isNote() {
    return !!this.options.isNote
  }
  get isOffline() {
    return !!this.options.offline
  }
  /** What the trash calls its records; '' where they aren't encrypted. */
  get encrypted() {
    return this.options.encrypted ?? ''
  }

  /** What a new user finds is there before anybody tells what he has. */
  makeFirst(owner: Owner) {
    this.options.makeFirst?.(owner)
  }

  /** What a backup calls them; nothing where it doesn't hold them. */
  get backupLabel(): string | undefined {
    return declaredKinds.get(this.kind)?.label ?? (this.options.backup || undefined)
  }

  /** Who sees these records beside their makers. */
  get audience(): Audience | undefined {
    const { shared } = this.options
    return shared && (shared.with ?? this.audienceOfWhole())
  }

  /** Whoever sees what a record is a part of, or says something about, sees the record. */
  private audienceOfWhole(): Audience {
    const named = Object.entries(this.fields).map(([name, { parent, subject }]) => ({ name, kind: parent ?? subject }))
    const { name = '', kind = '' } = named.find(({ kind }) => kind && kind !== this.kind) ?? {}
    const whole = kinds.get(kind)
    if (!whole?.audience) throw new Error(`"${this.kind}" doesn't say who shares its records`)
    const { hears, isPublic } = whole.audience
    return {
      ...(isPublic && { isPublic }),
      sees: (reader, toWrite) =>
        sql`${quoted(name)} IN (SELECT id FROM ${quoted(kind)} WHERE ${whole.visible(reader, toWrite)})`,
      hears: (row, joins) => hears(`"${kind}"`, `${joins} JOIN "${kind}" ON "${kind}".id = ${row}."${name}"`),
    }
  }

  /** The rows that someone sees, or may help to write. */
  visible(reader: Reader, toWrite = false): Sql {
    const { audience } = this
    const others = audience
      ? sql`(${audience.sees(reader, toWrite)} AND ${isSure(`"${this.kind}".owner`)})`
      : sql`FALSE`
    const all = reader.group === undefined ? sql`(owner = ${reader.reader.id} OR ${others})` : others
    return sql`${all} AND ${this.isThere}`
  }

  /** Drops what has outlived its days. Times are the owner's own, and he may live where each day ends last. */
  tidy(db: Db, at: number) {
    const { days } = this.options
    if (!days) return
    const first = localTime(at - days * 86_400_000, 'Etc/GMT+12')
    db.run(sql`DELETE FROM ${this.table} WHERE updateTime < ${first}`)
  }

  private conditions(who: Owner | Reader, where: Sql | Match<S>) {
    const matches = Object.entries(where instanceof Sql ? {} : where).map(([name, value]) =>
      Array.isArray(value) ? sql`${quoted(name)} IN ${value}` : sql`${quoted(name)} IS ${value}`,
    )
    const whose = 'reader' in who ? this.visible(who) : sql`owner = ${who.id} AND ${this.isThere}`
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

  /** A row as the table holds it, read with another key than the database has now. */
  openedBy(open: (sealed: string) => unknown, stored: Fields) {
    for (const [name] of this.columns) if (stored[name] !== null) stored[name] = open(String(stored[name]))
    return this.decode(stored)
  }

  protected encode(row: Fields) {
    const values = this.columns.map(([name, { column }]) => {
      const value = row[name] ?? null
      if (column === 'JSON' && value !== null) return JSON.stringify(value)
      return typeof value === 'boolean' ? Number(value) : value
    })
    const { encrypted, outlivesKey } = this.options
    const place = !encrypted ? '?' : outlivesKey ? 'sealedIfPossible(?)' : 'sealed(?)'
    const places = this.columns.map(() => place)
    if (!this.holdsTexts) return new Sql(places.join(), values)
    return new Sql([...places, '?'].join(), [...values, row.written ? JSON.stringify(row.written) : null])
  }

  /** How a reader is told of records. Of other people's he never gets what is `hidden`, and in a list not what is `left` out. */
  private seenBy({ reader }: Reader, isList: boolean) {
    const { members, shows = Object.keys(this.fields), details = [] } = this.options.shared ?? {}
    const mayWrite = members ? this.visible({ reader }, true) : sql`FALSE`
    const sharedAs = sql`CASE WHEN owner = ${reader.id} THEN NULL WHEN ${mayWrite} THEN 'member' ELSE 'reader' END`
    const left: string[] = isList ? details : []
    const names = this.columns.map(([name]) =>
      // long texts of strangers aren't even read; those that came with the server are few
      left.includes(name)
        ? sql`CASE WHEN owner IN ${[reader.id, houseId]} THEN ${quoted(name)} END AS ${quoted(name)}`
        : quoted(name),
    )
    const hidden = Object.keys(this.fields).filter(name => !shows.includes(name))
    return { columns: sql`owner AS userId, ${sharedAs} AS sharedAs, ${join(names, ', ')}`, hidden, left }
  }

  /** All records of the owner, or those that match. */
  find(
    who: Owner | Reader,
    where: Sql | Match<S> = {},
    { order = this.order, limit = -1, offset = 0, isList = false, ids }: How = {},
  ): Row<S>[] {
    const { columns, hidden, left } =
      'reader' in who ? this.seenBy(who, isList) : { columns: this.names, hidden: [], left: [] }
    const all = this.conditions(who, where)
    // to sort a few, SQLite would take an index and walk through all that somebody has
    const among = ids && !this.options.encrypted ? sql`${this.table} NOT INDEXED` : this.readable
    return dbOf(who)
      .all<Fields>(
        sql`SELECT id, ${columns} FROM ${among} WHERE ${ids ? sql`id IN ${ids} AND ${all}` : all}
          ORDER BY ${order} LIMIT ${limit} OFFSET ${offset}`,
      )
      .map(stored => {
        const row = this.decode(stored)
        if (!row.sharedAs) return row
        for (const name of hidden) delete (row as Fields)[name]
        if (row.userId !== houseId) for (const name of left) delete (row as Fields)[name]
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
    const ids = this.ids(who, where, { order })
    let some = few
    for (let i = 0; i < ids.length; ) {
      const start = performance.now()
      const rows = this.find(who, where, { order, isList: true, ids: ids.slice(i, (i += some)) })
      some = performance.now() - start > moment ? Math.ceil(some / 2) : Math.min(some * 2, many)
      yield* rows
    }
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
        ...filters.filter(name => asked[name] != null).map(name => sql`${quoted(name)} = ${asked[name]}`),
        ...Object.entries(search)
          .filter(([word]) => asked[word])
          .map(([word, names]) => {
            // LIKE would take a second for a title of nothing but "a"
            const isThere = names.map(name => sql`instr(lower(${quoted(name)}), lower(${asked[word]})) > 0`)
            return sql`(${join(isThere, ' OR ')})`
          }),
      ],
      ' AND ',
    )
  }

  /** Whether the whole list was asked for: no page of it, no filter and no search. */
  protected isWhole({ pageNo, pageSize: _size, since: _since, all: _all, ...asked }: Fields) {
    return !pageNo && Object.values(asked).every(value => value === null || value === '')
  }

  /** Which records stand on a page of what was asked for, and how many there are in all. */
  private placesOf(who: Owner | Reader, asked: Fields, among = sql`TRUE`) {
    const where = sql`${this.matching(asked)} AND ${among}`
    const { limit, offset } = placeOf({ pageNo: Number(asked.pageNo), pageSize: Number(asked.pageSize) }, 200)
    // sorted by what the order needs, not with all that the records hold
    const ids = sql`SELECT id FROM ${this.readable} WHERE ${this.conditions(who, where)}
      ORDER BY ${this.order} LIMIT ${limit} OFFSET ${offset}`
    return { which: sql`id IN (${ids})`, total: this.count(who, where) }
  }

  /** One page of what was asked for; `among` narrows that down. */
  page(who: Owner | Reader, asked: Fields, among?: Sql): Paged<Row<S>> {
    const { which, total } = this.placesOf(who, asked, among)
    return { list: this.find(who, which, { isList: true }), total }
  }
  /** The same, read while it is sent: two hundred goals of ten years are long. */
  eachOnPage(who: Owner | Reader, asked: Fields) {
    const { which, total } = this.placesOf(who, asked)
    return { rows: this.each(who, which), total }
  }
}
