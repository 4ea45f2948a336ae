// Kinds of records: what is declared here gives each kind its table, its reads and writes, and its usual routes.
import { isEdit, isTempId, type Replaced, verdict } from '#core/change'
import type { DateTime } from '#core/date'
import { trashCodeOf } from '#core/kinds'
import { type Fields, fieldsOf, type Id, idOf, isEqual, isRecord } from '#core/value'
import { sql } from './database'
import { anything, dateTime, Field, id, readAll, type Shape, text, type Values } from './fields'
import { entryWith, hide, kindsWith, show } from './hidden'
import { kinds, type Options, type Reader, type Removed, type Row } from './kinds'
import { Listing } from './long'
import { isNewer, isUnread, sign, versionAt, type Written, weigh, writtenOf } from './newer'
import { isFromGap } from './numbers'
import type { Owner } from './owner'
import { Parts } from './parts'
import { missing, refuse } from './refusal'
import { changesSince, hasAsMany, withinRoom } from './room'
import { type Routes, routes } from './routes'
import { join, nameOf, tempId } from './rows'

/** Of a kind that doesn't say how many one may own: some thirty a day for ten years. */
const usualMost = 100_000

const day = 86_400_000
/** What one sees and may not change. */
const forbidden = ['没有权限', 403] as const

/** How a device calls one of its records: by the id, or by the one that it had given it. */
const ownId = new Field<Id>('INTEGER', (value, zone) => (isTempId(value) ? value : id.read(value, zone)), 0)

/** What the app sends of a record: only what it may write, and only what it sent. */
type Sent<S> = Partial<Values<S>> & {
  id?: Id
  createTime?: DateTime | null
  tempId?: string
  /** The other records that it names by the ids that the device had given them. */
  named?: Record<string, string>
  /** What the user had before him in the fields that he changed. */
  before?: Fields
}

export class Records<S extends Shape> extends Parts<S> {
  readonly most = this.options.most ?? usualMost

  /** Of kinds that each owner has one record of: that one, made when it is first asked for. */
  own(owner: Owner): Row<S> {
    return this.first(owner) ?? this.get(owner, this.create(owner, {}))
  }

  /** The owner's record with this id; one that isn't there, or is someone else's, ends the request. */
  get(owner: Owner, id: number): Row<S> {
    return this.first(owner, sql`id = ${id}`) ?? refuse(missing)
  }

  /** Whoever declares such a kind sees its times as the numbers that they are. */
  private nowOf = ({ at, now }: Owner) => (this.options.isValued ? at : now) as DateTime

  /** The new record's id: one of its own, or that which a lost state had given it. */
  create(owner: Owner, values: Sent<S>, lostId?: number): number {
    const { createTime, tempId } = values
    const now = this.nowOf(owner)
    const row: Fields = {
      id: lostId,
      // written without a network, and sent later
      createTime: createTime && createTime < now ? createTime : now,
      updateTime: now,
      version: versionAt(owner),
      tempId,
    }
    for (const [name, field] of Object.entries(this.fields))
      row[name] = values[name] ?? field.read(values[name], owner.zone)
    Object.assign(row, this.audience?.settle?.(owner, row, undefined), this.copied(owner, row))
    this.checkPlace(owner, row)
    // another device may make the same one, or still hold it as it was, and say something else in it
    if (this.options.one || lostId) row.written = sign(owner, {}, Object.keys(this.fields), Number(row.version))
    return this.insert(owner, { ...row, ...this.options.derive?.(owner, row as Row<S>, undefined) })
  }

  /** Writes a record as it stands: a new one, or one that had been taken out, under its old id. */
  insert(owner: Owner, row: Fields) {
    this.checkNumber(owner, 1)
    const { lastInsertRowid } = owner.db.run(
      sql`INSERT INTO ${this.table} (id, owner, ${this.kept}) VALUES (${row.id ?? null}, ${owner.id}, ${this.encode(row)})`,
    )
    return Number(lastInsertRowid)
  }

  /** Refuses what is more than one may own. */
  checkNumber(owner: Owner, more = 0) {
    const most = this.most - more
    // parts in the trash don't count: to leave them out takes longer
    if (hasAsMany(owner, this.kind, most + 1) && this.count(owner) > most)
      refuse(`这类记录最多 ${this.most} 条，请先删除一些`)
  }

  /** Changes what is given and keeps the rest. */
  update(owner: Owner, id: number, values: Partial<Values<S>>, replaced?: Replaced[] | null): Row<S> {
    const before = this.get(owner, id)
    const given = Object.fromEntries(
      Object.entries(values).filter(([name, value]) => name in this.fields && value !== undefined),
    )
    const now: Row<S> = { ...before, ...given, ...this.copied(owner, given), updateTime: this.nowOf(owner) }
    if (replaced !== undefined) now.replaced = replaced
    Object.assign(now, this.audience?.settle?.(owner, now, before))
    this.checkPlace(owner, now, before)
    Object.assign(now, this.options.derive?.(owner, now, before))
    let written: Written | undefined
    if (this.options.offline) {
      now.version = versionAt(owner, before.version)
      written = sign(owner, writtenOf(owner, this.table, id), Object.keys(given), owner.device?.version ?? now.version)
    }
    owner.db.run(sql`UPDATE ${this.table} SET (${this.kept}) = (${this.encode({ ...now, written })}) WHERE id = ${id}`)
    for (const kind of kinds.values()) kind.follow(owner, this.kind, before, now)
    this.takeAlong(owner, now, before)
    return now
  }

  /** What records here repeat of the ones that they name: `{ name: 'taskId', kind: 'task', copy: 'taskTitle', from: 'title' }`. */
  private readonly copies = Object.entries(this.fields).flatMap(([name, { tie }]) =>
    Object.entries(tie?.copies ?? {}).map(([copy, from]) => ({ name, kind: tie!.kind, copy, from })),
  )

  private copied(owner: Owner, row: Fields): Fields {
    const copied = this.copies.flatMap(({ name, kind, copy, from }) => {
      const named = row[name] ? kinds.get(kind)?.find(owner, sql`id = ${row[name]}`) : []
      return (named ?? []).map(record => [copy, fieldsOf(record)[from]])
    })
    return Object.fromEntries(copied)
  }

  /** A record that others here may name has changed: what they repeat of it follows. */
  follow(owner: Owner, kind: string, before: Fields, now: Fields) {
    for (const { name, copy, from } of this.copies.filter(copy => copy.kind === kind))
      if (before[from] !== now[from])
        owner.db.run(
          sql`UPDATE ${this.table} SET ${nameOf(copy)} = ${now[from]}
            WHERE owner = ${owner.id} AND ${nameOf(name)} = ${now.id}`,
        )
  }

  /** Where a record goes, those that lie in it go too. */
  private takeAlong(owner: Owner, now: Row<S>, before: Row<S>) {
    const moved = this.wholes.filter(name => now[name] !== before[name])
    if (!moved.length) return
    const to = Object.fromEntries(moved.map(name => [name, now[name]])) as Partial<Values<S>>
    for (const { id } of this.lyingIn(owner, now.id)) this.update(owner, id, to)
  }

  /** Deletes a record with its parts; what devices write offline waits in the trash. */
  remove(owner: Owner, id: number): true {
    const { offline, encrypted } = this.options
    if (!offline) return this.removeForGood(owner, id)
    const { db, device } = owner
    const row = this.get(owner, id)
    const kept = { ...(encrypted ? { id, sealed: db.vault.seal(row) } : row), written: this.written(owner, id) }
    const entry = trash.create(owner, {
      dataType: trashCodeOf(this.kind),
      dataTitle: encrypted ?? this.titleOf(row),
      rows: [{ kind: this.kind, row: kept }],
      device: device?.id ?? '',
      recordId: id,
      tempId: encrypted ? '' : (row.tempId ?? ''),
    })
    this.takeParts(owner, [id], (kind, ids) => hide(db, entry, kind, ids))
    for (const kind of kindsWith(db, entry)) kind.tellOfParts(owner, entry, true)
    // the last to go: by it others hear of its parts
    db.run(sql`DELETE FROM ${this.table} WHERE id = ${id}`)
    return true
  }

  /** What the trash calls it. */
  titleOf(row: Fields) {
    return (this.options.title?.(row as Row<S>) ?? String(row.title ?? '')).slice(0, 100)
  }

  /** Past the trash. */
  removeForGood(owner: Owner, id: number): true {
    const remove = (kind: string, ids: number[]) =>
      void owner.db.run(sql`DELETE FROM ${nameOf(kind)} WHERE id IN ${ids}`)
    this.takeParts(owner, [this.get(owner, id).id], remove)
    remove(this.kind, [id])
    return true
  }

  readonly sent = new Field<Sent<S>>(
    'JSON',
    (value, zone) => {
      if (!isRecord(value)) return undefined
      const { shared } = this.options
      const open: string[] = shared ? [...shared.maker, ...(shared.members ?? [])] : Object.keys(this.fields)
      const fields = Object.entries(this.fields).filter(([name, { isLocked }]) => open.includes(name) && !isLocked)
      const shape = { ...Object.fromEntries(fields), id: ownId, createTime: dateTime, tempId }
      const sent = Object.entries(shape).filter(([name]) => value[name] !== undefined)
      const named = Object.entries(value).filter(
        ([name, id]) => name in shape && this.kindNamedBy(name) && isTempId(id),
      )
      return {
        ...(readAll(Object.fromEntries(sent), value, zone) as Partial<Values<S>>),
        ...(named.length && { named: Object.fromEntries(named) as Record<string, string> }),
        ...(isRecord(value.before) && { before: value.before }),
      }
    },
    {},
  )

  private kindNamedBy(field: string) {
    const { parent, tie, column } = this.fields[field] ?? {}
    // in a text a device says how it calls a record that is still to be made
    return column === 'INTEGER' ? kinds.get(parent ?? tie?.kind ?? '') : undefined
  }

  /** What was sent, with the ids that the records named in it have here. */
  private settled(owner: Owner, { named = {}, ...sent }: Sent<S>): Sent<S> {
    const ids = Object.entries(named).map(([name, tempId]) => [name, this.kindNamedBy(name)?.idOf(owner, tempId)])
    return { ...sent, ...Object.fromEntries(ids) }
  }

  /** The id of the record that a device had made under this one. */
  madeAs(owner: Owner, tempId: string): number | undefined {
    this.options.makeFirst?.(owner)
    return this.options.offline && this.first(owner, sql`tempId = ${tempId}`)?.id
  }

  /** A record's id, by whichever name a device calls it; also of one in the trash, or the tie to it would be lost. */
  idOf(owner: Owner, name: Id): number | undefined {
    if (!isTempId(name)) return Number(name)
    return this.madeAs(owner, name) ?? (this.deleted(owner, 'tempId', name)?.row.id as number | undefined)
  }

  /** The id that a record had, if a lost state gave it: it can have that again. */
  lostId({ db }: Owner, name: unknown): number | undefined {
    const id = Number(name)
    const isFree = id > 0 && isFromGap(db, id, this.kind) && !db.get(sql`SELECT 1 FROM ${this.table} WHERE id = ${id}`)
    return isFree ? id : undefined
  }

  /** The record that has got such an id again, through another device perhaps. */
  private givenBack(owner: Owner, name: unknown) {
    return isFromGap(owner.db, Number(name), this.kind) ? this.first(owner, sql`id = ${Number(name)}`)?.id : undefined
  }

  /** The record that is there already, when it is made again. */
  same(owner: Owner, record: Fields) {
    const { one } = this.options
    const made = record.tempId ? this.madeAs(owner, String(record.tempId)) : undefined
    if (made || !one) return made
    const alike = one.map(name => sql`${nameOf(name)} IS ${record[name]}`)
    return this.first(owner, join(alike, ' AND '))?.id
  }

  /**
   * What people's devices ask for. They write late, twice and several at once, keep copies, and may ask for a record that
   * another one shares. The functions above are the server's own: they know whose record they have in hand.
   */
  readonly device = {
    /** Devices are told when a record is gone. */
    get: (user: Owner, name: Id): Row<S> =>
      this.first(this.options.shared ? { reader: user } : user, sql`id = ${this.idOf(user, name)}`) ??
      refuse(missing, verdict.gone),

    /** However often it comes, or from several devices where the kind has but one: it is there once. */
    create: (user: Owner, sent: Sent<S>): number => {
      const record: Fields = this.settled(user, sent)
      const made = record.tempId ? this.madeAs(user, String(record.tempId)) : undefined
      const there = made ?? this.givenBack(user, record.id) ?? this.same(user, record)
      if (there !== undefined) {
        this.join(user, there, record, made !== undefined)
        return there
      }
      // one that comes again, after a loss or after months, may have been deleted since
      const isAgain = record.id !== undefined || Number(user.device?.at) - user.at > day
      const deleted =
        isAgain &&
        (this.deleted(user, 'recordId', Number(record.id)) ?? this.deleted(user, 'tempId', String(record.tempId ?? '')))
      if (deleted) {
        const id = Number(deleted.row.id)
        this.join(user, id, record, true, deleted.row)
        return id
      }
      for (const name of this.wholes)
        if (record[name]) kinds.get(this.fields[name]!.parent!)?.recall(user, Number(record[name]), true)
      return this.create(user, record as Sent<S>, this.lostId(user, record.id))
    },

    /** For what happens to a record and counts by itself, a check-in say: it brings a deleted one back. */
    reach: (user: Owner, name: Id): Row<S> => {
      this.recall(user, this.idOf(user, name) ?? 0)
      return this.device.get(user, name)
    },

    /**
     * Of two writes to a field the newer one counts, whichever comes first, and a text brings a deleted record back.
     * Answers whether the record is there.
     */
    update: (user: Owner, name: Id, sent: Sent<S>): boolean => {
      const id = this.idOf(user, name) ?? 0
      const maker = this.makerOf(user, id, Object.keys({ ...sent, ...sent.named }))
      return maker ? withinRoom(maker, () => this.writeNewer(maker, id, sent), '对方') : this.writeNewer(user, id, sent)
    },

    /** It gives way to a text that the device doesn't know of. */
    remove: (user: Owner, name: Id): true => {
      const { id, sharedAs } = this.device.get(user, name)
      if (sharedAs) refuse(...forbidden)
      const written = Object.entries(this.written(user, id))
      if (written.some(([name, last]) => this.fields[name]?.isByHand && isUnread(user, name, last)))
        refuse('另一台设备刚改过它，已为你保留', verdict.unread)
      return this.remove(user, id)
    },
  }

  /** When each field of a record was last changed, and by which device. */
  written = (owner: Owner, id: number): Written => (this.options.offline ? writtenOf(owner, this.table, id) : {})

  /** In whose name someone writes a record that another one shares; nothing when it isn't such a one. */
  private makerOf(user: Owner, id: number, names: string[]): Owner | undefined {
    const { shared } = this.options
    if (!shared || this.first(user, sql`id = ${id}`)) return undefined
    const { userId = 0, sharedAs } = this.first({ reader: user }, sql`id = ${id}`) ?? {}
    if (!sharedAs) return undefined
    const open: string[] = shared.members ?? []
    const written = names.filter(name => name in this.fields)
    if (sharedAs === 'reader' || !written.length || !written.every(name => open.includes(name))) refuse(...forbidden)
    return { ...user, id: userId }
  }

  private writeNewer(owner: Owner, id: number, sent: Sent<S>) {
    const { before = {}, ...values } = this.settled(owner, sent)
    const isBack = !!this.first(owner, sql`id = ${id}`) || this.bringBack(owner, id, values, before)
    const { standing, replaced } = weigh(
      owner,
      this.fields,
      this.get(owner, id),
      this.written(owner, id),
      values,
      before,
    )
    this.update(owner, id, standing as Partial<Values<S>>, replaced)
    // a text that had been overwritten before the deletion goes to the trash with its record
    if (!isBack) this.remove(owner, id)
    return isBack
  }

  /**
   * The one record that there can be was made before: what is said of it now counts there, too. Made again under its own
   * name, after the first answer got lost, it may have another word in it; all else has gone on meanwhile.
   */
  private join(owner: Owner, id: number, record: Fields, isAgain: boolean, present: Fields = this.get(owner, id)) {
    const said = Object.entries(record).filter(([name, value]) => {
      const field = this.fields[name]
      return field && !isEqual(value, field.initial) && (field.isByHand || !isAgain)
    })
    if (said.every(([name, value]) => isEqual(value, present[name]))) return
    const before = Object.fromEntries(said.map(([name]) => [name, '']))
    this.writeNewer(owner, id, { ...Object.fromEntries(said), before } as Sent<S>)
  }

  /**
   * Brings a record back, if it lies in the trash. A new part does so only where another device deleted its whole: what
   * this one deletes knows all that it had written there.
   */
  recall(owner: Owner, id: number, isForPart = false) {
    const deleted = !this.first(owner, sql`id = ${id}`) && this.deleted(owner, 'recordId', id)
    if (deleted && !(isForPart && deleted.device === (owner.device?.id ?? ''))) restore(owner, deleted.entry)
  }

  private bringBack(owner: Owner, id: number, values: Fields, before: Fields) {
    // a step that was only ticked is no text
    const isText = (name: string) =>
      this.fields[name]?.isByHand && (!(name in before) || isEdit(before, { [name]: values[name] }))
    const texts = Object.keys(values).filter(isText)
    if (!texts.length) refuse(missing, verdict.gone)
    const { entry, row } = this.deleted(owner, 'recordId', id) ?? refuse(missing, verdict.homeless)
    const { written = {} } = row as { written?: Written }
    restore(owner, entry)
    return texts.some(name => this.fields[name]?.merge || isNewer(owner, written[name]))
  }

  /** A record that lies in the trash, and which entry there holds it. */
  private deleted(owner: Owner, name: 'recordId' | 'tempId', value: Id) {
    if (!value) return undefined
    const found = trash.first(owner, sql`dataType = ${trashCodeOf(this.kind)} AND ${nameOf(name)} = ${value}`)
    return found && { entry: found.id, device: found.device, row: opened(owner, (found.rows as Removed[])[0]!.row) }
  }

  /** The calls by which the app writes records. */
  get writes(): Routes {
    return routes('', {
      'POST /create': { body: this.sent, run: ({ user, body }) => this.device.create(user, body) },
      'PUT /update': { body: this.sent, run: ({ user, body }) => this.device.update(user, body.id ?? 0, body) },
      'DELETE /delete': { query: { id: ownId }, run: ({ user, query }) => this.device.remove(user, query.id) },
    })
  }

  private tell(owner: Owner, row: Row<S>) {
    const { tells, shared } = this.options
    const isSeen = row.sharedAs !== undefined
    return { ...row, ...(!row.sharedAs && tells?.(owner, row)), ...(isSeen && shared?.tells?.(owner, row)) }
  }
  private *tellAll(owner: Owner, rows: Iterable<Row<S>>) {
    for (const row of rows) yield this.tell(owner, row)
  }

  /**
   * A list as it was asked for: of the owner's records, of all that a reader sees, or of what one of his groups shares. Of
   * what devices keep, the owner's whole list also says up to which count of changes it holds. A device that tells which
   * count it has gets only what is new since then and the ids of what is gone, if the server knows.
   */
  list(who: Owner | Reader, asked: Fields) {
    const owner = 'reader' in who ? who.reader : who
    const group = this.options.shared?.with?.groups?.map(name => asked[name]).find(id => id != null)
    const whose = group === undefined ? who : { reader: owner, group: Number(group) }
    this.options.makeFirst?.(owner)
    if (asked.pageNo) {
      const { list, total } = this.page(whose, asked)
      return { list: [...this.tellAll(owner, list)], total }
    }
    if (whose !== owner || !this.options.offline || !this.isWhole(asked))
      return this.tellAll(owner, this.each(whose, this.matching(asked)))
    const since = Number(asked.since)
    const { changes, ...about } = changesSince(owner, this.kind, since, asked.all === true)
    if (!changes) return new Listing(about, this.tellAll(owner, this.each(owner)))
    const ids = (isGone: number) => changes.filter(each => each.isGone === isGone).map(({ record }) => record)
    const news = this.each(owner, sql`id IN ${ids(0)}`)
    return new Listing({ ...about, since, gone: ids(1) }, this.tellAll(owner, news))
  }

  /** The calls that most kinds answer. */
  get crud(): Routes {
    const detail = {
      query: { id },
      run: ({ user, query }: { user: Owner; query: { id: number } }) =>
        this.tell(user, this.device.get(user, query.id)),
    }
    return routes('', this.writes, {
      'GET /list': { query: this.asked, run: ({ user, query }) => this.list(user, query) },
      'GET /page': {
        query: this.asked,
        run: ({ user, query }) => this.list(user, { ...query, pageNo: query.pageNo || 1 }),
      },
      'GET /detail': detail,
      'GET /get': detail,
    })
  }
}

/** Declares a kind of record. */
export function records<const S extends Shape>(kind: string, fields: S, options: Options<S> = {}) {
  // a module that is edited while the server runs declares its kinds again
  if (kinds.has(kind) && !import.meta.hot) throw new Error(`Two kinds of records are called "${kind}"`)
  const declared = new Records(kind, fields, options)
  kinds.set(kind, declared)
  return declared
}

export const trashDays = 30
/** A number, or the name of a newer kind. */
const kindCode = new Field<Id>('INTEGER', value => idOf(value) || undefined, 0)
export const trash = records(
  'trash',
  {
    dataType: kindCode,
    dataTitle: text(100),
    rows: anything(Infinity),
    /** Which one deleted it: that one knew all that it had written there before. */
    device: text(100),
    /** By these ids the record in front is asked for. */
    recordId: id,
    tempId,
  },
  {
    filters: ['dataType'],
    index: ['recordId', 'tempId'],
    days: trashDays,
    steps: [
      db =>
        db.run(sql`UPDATE trash SET recordId = json_extract(rows, '$[0].row.id'),
          tempId = coalesce(json_extract(rows, '$[0].row.tempId'), '')`),
      db =>
        db.run(sql`INSERT OR IGNORE INTO hidden SELECT json_extract(value, '$.kind'), json_extract(value, '$.row.id'), trash.id
          FROM trash, json_each(rows) WHERE key > 0`),
    ],
  },
)

const opened = (owner: Owner, { sealed, ...row }: Fields): Fields =>
  sealed ? { ...row, ...owner.db.vault.open(String(sealed)) } : row

/** An encrypted record's own title stands nowhere else. */
export function deletedTitle(owner: Owner, { rows, dataTitle }: ReturnType<typeof trash.get>) {
  const [first] = rows as Removed[]
  return (first?.row.sealed && kinds.get(first.kind)?.titleOf(opened(owner, first.row))) || dataTitle
}

/** Puts a deleted record back where it was, with its parts. */
export function restore(owner: Owner, entry: number) {
  const { db } = owner
  const { rows } = trash.device.get(owner, entry)
  // what was deleted until January 2027 has its parts among them
  for (const [i, { kind, row }] of (rows as Removed[]).entries()) {
    const whole = opened(owner, row)
    const records = kinds.get(kind)
    records?.insert(owner, i ? whole : records.placed(owner, whole))
  }
  const parts = kindsWith(db, entry)
  for (const kind of parts) kind.tellOfParts(owner, entry, false)
  show(db, entry)
  for (const kind of parts) kind.checkNumber(owner)
  return trash.remove(owner, entry)
}

/** The deletion in which a record went, by itself or as a part of another one. */
export const deletionOf = (owner: Owner, kind: string, id: number) =>
  trash.first(owner, { dataType: trashCodeOf(kind), recordId: id })?.id ?? entryWith(owner, kind, id)
