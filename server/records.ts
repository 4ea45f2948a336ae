// Kinds of records: what is declared here gives each kind its table, its reads and writes, and its usual routes.
import { verdict } from '#core/change'
import type { DateTime } from '#core/date'
import { type Fields, isRecord } from '#core/value'
import { sql } from './database'
import { anything, dateTime, Field, id, readAll, type Shape, text, type Values, whole } from './fields'
import { kinds, type Options, type Removed, type Row } from './kinds'
import { isNewer, isUnread, setWritten, sign, versionAt, type Written, writtenOf } from './newer'
import type { Owner } from './owner'
import { refuse } from './refusal'
import { type Routes, routes } from './routes'
import { nameOf, Rows, tempId } from './rows'

const missing = '记录不存在或已删除'

export class Records<S extends Shape> extends Rows<S> {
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
    return id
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
    const texts = Object.keys(values).filter(name => this.fields[name]?.isByHand)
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
    if (written.some(([name, last]) => this.fields[name]?.isByHand && isUnread(owner, name, last)))
      refuse('另一台设备刚改过它，已为你保留', verdict.unread)
    return this.remove(owner, id)
  }

  /** Changes what is given and keeps the rest. */
  update(owner: Owner, id: number, values: Partial<Values<S>>): Row<S> {
    const before = this.get(owner, id)
    const given = Object.fromEntries(
      Object.entries(values).filter(([name, value]) => name in this.fields && value !== undefined),
    )
    this.checkParents(owner, given)
    const now: Row<S> = { ...before, ...given, updateTime: owner.now }
    Object.assign(now, this.options.derive?.(owner, now, before))
    if (this.options.trash) {
      now.version = versionAt(owner, before.version)
      sign(owner, this.table, id, Object.keys(given), now.version)
    }
    owner.db.run(sql`UPDATE ${this.table} SET (${this.names}) = (${this.encode(now)}) WHERE id = ${id}`)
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
    const kept = this.options.encrypted ? { id: row.id, sealed: owner.db.vault.seal(row) } : row
    return [{ kind: this.kind, row: { ...kept, ...(written && { written }) } }, ...parts]
  }

  /** Takes out what is a part of a record of another kind. */
  takeParts(owner: Owner, parent: string, id: number): Removed[] {
    return Object.entries(this.fields)
      .filter(([, field]) => field.parent?.kind === parent)
      .flatMap(([name]) => this.find(owner, sql`${nameOf(name)} = ${id}`).flatMap(part => this.takeOut(owner, part)))
  }

  /** Drops all that an owner has: he is leaving. */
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

  /** The calls by which the app writes records. */
  get writes(): Routes {
    return routes('', {
      'POST /create': { body: this.sent, run: ({ user, body }) => this.create(user, body) },
      'PUT /update': { body: this.sent, run: ({ user, body }) => this.write(user, body.id ?? 0, body) },
      'DELETE /delete': { query: { id }, run: ({ user, query }) => this.discard(user, query.id) },
    })
  }

  /** The calls that most kinds answer. */
  get crud(): Routes {
    const reads = [this.kind]
    const detail = {
      reads,
      query: { id },
      run: ({ user, query }: { user: Owner; query: { id: number } }) => this.known(user, query.id),
    }
    return routes('', this.writes, {
      'GET /list': { reads, query: this.asked, run: ({ user, query }) => this.list(user, query) },
      'GET /page': { reads, query: this.asked, run: ({ user, query }) => this.page(user, query) },
      'GET /detail': detail,
      'GET /get': detail,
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

export const trashDays = 30
export const trash = records(
  'trash',
  { dataType: whole, dataTitle: text(100), rows: anything(Infinity) },
  { filters: ['dataType'], days: trashDays },
)

/** Puts a deleted record back where it was, with its parts. */
export function restore(owner: Owner, entry: number) {
  const { rows } = trash.known(owner, entry)
  for (const { kind, row } of rows as Removed[]) {
    const { sealed, ...rest } = row
    kinds.get(kind)?.insert(owner, sealed ? { ...rest, ...owner.db.vault.open(String(sealed)) } : row)
  }
  return trash.remove(owner, entry)
}
