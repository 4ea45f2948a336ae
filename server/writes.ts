// How the server writes records: it knows whose record it has in hand, and how that is now. Devices don't, and write by
// `forDevices`.
import { isEdit, type Replaced } from '#core/change'
import type { DateTime } from '#core/date'
import type { Fields } from '#core/value'
import { Copies } from './copies'
import { sql } from './database'
import type { Shape, Values } from './fields'
import { kinds, type Row } from './kinds'
import { hasUnreadText, isTextOf, made, type Signatures, sign, signaturesOf, signReplaced, versionAt } from './newer'
import { noteOtherwise } from './otherwise'
import type { Owner } from './owner'
import { Parts } from './parts'
import { missing, refuse } from './refusal'
import { hasAsMany } from './room'
import { quoted } from './rows'
import type { Sent } from './sent'

/** Of a kind that doesn't say how many one may own: thirty a day for ten years, and some more. */
const usualMost = 120_000
/** What everybody sees is a little of each. */
const mostPublic = 100
/** So many move at once with what they lie in: others wait meanwhile. */
const mostMoved = 200

export class Writes<S extends Shape> extends Parts<S> {
  protected readonly isShownToAll = this.options.shared?.with?.isPublic === true
  private readonly publicFlag = this.options.shared?.with?.flag
  readonly most = this.options.most ?? (this.isShownToAll && !this.publicFlag ? mostPublic : usualMost)
  private readonly copies = new Copies(this.kind, this.fields, this.declared.copies)

  /** The owner's record with this id; one that isn't there, or is someone else's, ends the request. */
  get(owner: Owner, id: number): Row<S> {
    return this.first(owner, sql`id = ${id}`) ?? refuse(missing)
  }

  /** What the trash and notifications call it. */
  titleOf(row: Fields) {
    return (this.options.title?.(row as Row<S>) ?? String(row.title ?? row.name ?? '')).slice(0, 100)
  }

  /** Who wrote which field of a record when. */
  signaturesOf(owner: Owner, id: number): Signatures {
    return this.holdsTexts ? signaturesOf(owner, this.table, id) : {}
  }

  /** Refuses what is more than one may own. */
  checkNumber(owner: Owner, more = 0) {
    const most = this.most - more
    // parts in the trash don't count: to leave them out takes longer
    if (hasAsMany(owner, this.kind, most + 1) && this.count(owner) > most)
      refuse(`这类记录最多 ${this.most} 条，请先删除一些`)
  }

  /**
   * The marks by which others see a record, as far as its owner may set them. Who asks for one too many is refused; a record
   * that comes back, from the trash say, loses that mark and is kept.
   */
  private allowedMarks(owner: Owner, now: Fields, before: Fields | undefined, isAsked: boolean): Fields {
    const marks = { ...this.audience?.allowedMarks?.(owner, now, before, this.kind, isAsked) }
    const flag = this.publicFlag
    if (!flag || !now[flag] || before?.[flag]) return marks
    if (this.count(owner, sql`${quoted(flag)} = 1`) < mostPublic) return marks
    return isAsked ? refuse(`最多公开 ${mostPublic} 个`) : { ...marks, [flag]: false }
  }

  /** He may have left the group with which he wanted to share it, while his phone was in a tunnel. */
  private noteUnshared(owner: Owner, id: number, asked: Fields, allowed: Fields) {
    const isRefused = ([name, value]: [string, unknown]) => asked[name] && value !== asked[name]
    if (Object.entries(allowed).some(isRefused))
      noteOtherwise(owner, id, `“${this.titleOf(asked)}”没有共享`, '你已不能在那里添加内容，它没有共享过去')
  }

  /** Writes a whole record as it stands: a new one, or one that comes back from the trash, a backup or a device. */
  insert(owner: Owner, told: Fields, isNew = false) {
    this.checkNumber(owner, 1)
    this.checkWholes(owner, told)
    const marks = this.allowedMarks(owner, told, undefined, isNew)
    const row: Fields = { ...told, ...marks }
    if (isNew) Object.assign(row, this.options.derive?.(owner, row as Row<S>, undefined))
    const { lastInsertRowid } = owner.db.run(
      sql`INSERT INTO ${this.table} (id, owner, ${this.kept}) VALUES (${row.id ?? null}, ${owner.id}, ${this.encode(row)})`,
    )
    const id = Number(lastInsertRowid)
    if (isNew) this.noteUnshared(owner, id, told, marks)
    return id
  }

  /** What is worth something has its times in milliseconds, all else as the user's clock shows them. */
  private nowOf({ at, now }: Owner) {
    return (this.options.isValued ? at : now) as DateTime
  }

  /** Makes a record of what is given, and answers its id: a new one, or that which a lost state had given it. */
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
    Object.assign(row, this.copies.for(owner, row))
    this.checkPlace(owner, row)
    // another device may make the same one, or still hold it as it was, and say something else in it
    if (this.declared.one || lostId) row.written = sign(owner, {}, Object.keys(this.fields), Number(row.version))
    else if (this.options.offline && this.wholes.length) row.written = sign(owner, {}, [made], Number(row.version))
    return this.insert(owner, row, true)
  }

  /** Of kinds that each owner has one record of: that one, made when it is first asked for. */
  own(owner: Owner): Row<S> {
    return this.first(owner) ?? this.get(owner, this.create(owner, {}))
  }

  /** The record as it will be with these values, if it may be so. */
  private changed(owner: Owner, before: Row<S>, values: Fields, replaced?: Replaced[] | null): Row<S> {
    const now: Row<S> = { ...before, ...values, ...this.copies.for(owner, values), updateTime: this.nowOf(owner) }
    if (replaced !== undefined) now.replaced = replaced
    const marks = this.allowedMarks(owner, now, before, true)
    this.noteUnshared(owner, before.id, now, marks)
    Object.assign(now, marks)
    this.checkPlace(owner, now, before)
    return Object.assign(now, this.options.derive?.(owner, now, before))
  }

  /** What became of the lists in which people write by hand. */
  private listsIn(given: Fields, before: Fields) {
    const names = Object.keys(given).filter(name => this.fields[name]!.isByHand && this.fields[name]!.merge)
    const isText = (name: string) => isEdit({ [name]: before[name] }, { [name]: given[name] })
    return Object.fromEntries(names.map(name => [name, isText(name) ? 'written' : 'ticked'] as const))
  }

  /**
   * Whether another device wrote a text in one of these records that this one hasn't heard of: it has those up to the version
   * that it has `seen` of a field.
   */
  hasUnread(owner: Owner, ids: number[], seen: (field: string) => number): boolean {
    const signatures = owner.db
      .all<{ written: string }>(sql`SELECT written FROM ${this.table} WHERE id IN ${ids} AND written IS NOT NULL`)
      .flatMap(({ written }) => Object.entries(JSON.parse(written) as Signatures))
    return signatures.some(
      ([name, signature]) => isTextOf(this.fields, name) && hasUnreadText(owner, signature, seen(name)),
    )
  }

  /** Changes what is given and keeps the rest. What repeats the record, or lies in it, follows. */
  update(owner: Owner, id: number, values: Partial<Values<S>>, replaced?: Replaced[] | null): Row<S> {
    const before = this.get(owner, id)
    const given = Object.fromEntries(
      Object.entries(values).filter(([name, value]) => name in this.fields && value !== undefined),
    )
    const now = this.changed(owner, before, given, replaced)
    const version = versionAt(owner, before.version)
    if (this.options.offline) now.version = version
    const written =
      this.holdsTexts &&
      sign(
        owner,
        signReplaced(this.signaturesOf(owner, id), before, replaced ?? [], version),
        Object.keys(given),
        owner.device?.version ?? version,
        this.listsIn(given, before),
      )
    owner.db.run(sql`UPDATE ${this.table} SET (${this.kept}) = (${this.encode({ ...now, written })}) WHERE id = ${id}`)
    for (const kind of kinds.values()) kind.renewCopies(owner, this.kind, before, now)
    this.takeAlong(owner, now, before)
    return now
  }

  /** Signs a record's `id`: it was there at this moment, and a deletion that didn't know of that gives way. */
  noteThere(owner: Owner, id: number) {
    const signatures = this.signaturesOf(owner, id)
    const written = sign(owner, signatures, ['id'], versionAt(owner, signatures.id?.[1]))
    owner.db.run(sql`UPDATE ${this.table} SET written = ${JSON.stringify(written)} WHERE id = ${id}`)
  }

  /** A record of another kind has changed: those here that repeat something of it say the same again. */
  renewCopies(owner: Owner, kind: string, before: Fields, now: Fields) {
    this.copies.renew(owner, kind, before, now)
  }

  /** Where a record goes, those that lie in it go too: a page into another space, with the pages under it. */
  private takeAlong(owner: Owner, now: Row<S>, before: Row<S>) {
    const moved = this.wholes.filter(name => now[name] !== before[name])
    if (!moved.length) return
    if (this.within(owner, [now.id]).length > mostMoved) refuse(`一次最多移动 ${mostMoved} 项，请先分开移动`)
    const to = Object.fromEntries(moved.map(name => [name, now[name]])) as Partial<Values<S>>
    for (const { id } of this.lyingIn(owner, now.id)) this.update(owner, id, to)
  }

  /** Deletes a record with its parts, past the trash. */
  removeForGood(owner: Owner, id: number): true {
    const remove = (kind: string, ids: number[]) =>
      void owner.db.run(sql`DELETE FROM ${quoted(kind)} WHERE id IN ${ids}`)
    this.takeParts(owner, [this.get(owner, id).id], remove)
    remove(this.kind, [id])
    return true
  }
}
