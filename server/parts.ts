// Records that are parts of others: where they may be put.
import { verdict } from '#core/change'
import type { Fields } from '#core/value'
import { Sql, sql } from './database'
import type { Field, Shape } from './fields'
import { countParts } from './figures'
import { kinds, type Reader } from './kinds'
import type { Owner } from './owner'
import { missing, refuse } from './refusal'
import { noteParts, raise } from './room'
import { join, quoted, Rows } from './rows'

/** So many lie one in another. */
const deepest = 50
/** So many notes has one book, and so often does one comment on one thing: they are deleted with it, all at once. */
export const mostParts = 5000

export class Parts<S extends Shape> extends Rows<S> {
  /** The fields that name what a record is a part of, and the one that names another of its own kind, in which it lies. */
  protected readonly wholes = this.named(({ parent }) => parent !== undefined && parent !== this.kind)
  protected readonly inner = this.named(({ parent }) => parent === this.kind)[0] ?? ''
  private readonly subjects = this.named(({ subject }) => subject !== undefined)
  private named(isIt: (field: Field<unknown>) => boolean): string[] {
    return Object.keys(this.fields).filter(name => isIt(this.fields[name]!))
  }

  /** Whether what a record is a part of isn't the owner's, or is gone. */
  lacksWhole(owner: Owner, row: Fields) {
    return !this.wholes.every(name => this.finds(name, owner, row))
  }
  private finds(name: string, who: Owner | Reader, row: Fields) {
    const { parent, subject } = this.fields[name]!
    return row[name] === null || kinds.get(parent ?? subject ?? '')!.find(who, sql`id = ${row[name]}`).length > 0
  }

  /**
   * A note needs a book that is its owner's, a comment something that he sees. A page lies in another one of the same space,
   * never in one that lies in itself.
   */
  checkPlace(owner: Owner, now: Fields, before?: Fields) {
    const isNew = (name: string) => now[name] !== before?.[name]
    const isSeen = this.subjects.filter(isNew).every(name => this.finds(name, { reader: owner }, now))
    if (!isSeen || (this.wholes.some(isNew) && this.lacksWhole(owner, now))) refuse(missing, verdict.gone)
    if (before) this.checkWholes(owner, now, before)

    const { inner } = this
    if (!inner || ![inner, ...this.wholes].some(isNew)) return
    let above = now
    for (let depth = 0; above[inner]; depth++) {
      above = { ...this.first(owner, sql`id = ${above[inner]}`) }
      const isElsewhere = this.wholes.some(name => above[name] !== now[name])
      if (isElsewhere || above.id === now.id || depth === deepest) refuse('不能放在这里')
    }
  }

  /** Refuses one part too many, wherever it comes from. */
  protected checkWholes(owner: Owner, now: Fields, before?: Fields) {
    const isFull = (name: string) =>
      now[name] !== before?.[name] && this.count(owner, sql`${quoted(name)} = ${now[name]}`) >= mostParts
    if ([...this.wholes, ...this.subjects].some(isFull)) refuse(`最多放 ${mostParts} 项`)
  }

  protected lyingIn(owner: Owner, id: number) {
    return this.inner ? this.find(owner, sql`${quoted(this.inner)} = ${id}`) : []
  }

  /**
   * What lies in some records of its own kind, and in that, and so on. It is found at once: a backup may bring thousands one
   * in another, or two that lie in each other.
   */
  protected within(owner: Owner, ids: number[]): number[] {
    if (!this.inner) return []
    // CROSS: else the database would go through all that he has, for each of them
    const found = sql`WITH RECURSIVE lying (place) AS (
        SELECT value FROM json_each(${JSON.stringify(ids)})
        UNION SELECT id FROM lying CROSS JOIN ${this.table} ON owner = ${owner.id} AND ${quoted(this.inner)} = place
        WHERE ${this.isThere}
      ) SELECT place AS id FROM lying WHERE place NOT IN ${ids}`
    return owner.db.all<{ id: number }>(found).map(({ id }) => id)
  }

  /** The records of this kind that are parts of others. */
  partsOf(owner: Owner, whole: string, ids: number[]): number[] {
    const names = this.named(({ parent }) => parent === whole)
    if (!names.length || whole === this.kind) return []
    const among = names.map(name => sql`${quoted(name)} IN ${ids}`)
    return this.ids(owner, join(among, ' OR '), { order: sql`id` })
  }

  /** Takes out all parts of some records, which may be thousands: kind by kind, not one by one, and the innermost first. */
  takeParts(owner: Owner, ids: number[], take: (kind: string, ids: number[]) => void) {
    const inner = this.within(owner, ids)
    for (const kind of kinds.values()) {
      const parts = kind.partsOf(owner, this.kind, [...ids, ...inner])
      if (!parts.length) continue
      kind.takeParts(owner, parts, take)
      take(kind.kind, parts)
    }
    if (inner.length) take(this.kind, inner)
  }

  /** Parts go with an entry of the trash, or come back with it: whoever sees them hears of it, though none was written. */
  tellOfParts(owner: Owner, entry: number, isGone: boolean) {
    const { db, id } = owner
    const limit = this.options.shared?.with ? -1 : 1 // who sees the whole sees them all
    const those = `JOIN "${this.kind}" ON "${this.kind}".id IN
      (SELECT record FROM hidden WHERE entry = ? AND kind = '${this.kind}' LIMIT ${limit})`
    const hears = this.audience?.hears(`"${this.kind}"`, those)
    const others = hears ? db.all<{ heard: number }>(new Sql(`SELECT DISTINCT heard FROM (${hears})`, [entry])) : []
    for (const heard of [...others.map(({ heard }) => heard), id]) raise(db, heard, this.kind)
    if (this.options.offline) noteParts(owner, this.kind, entry, isGone)
    if (this.options.counted) countParts(db, this.kind, this.options.counted, entry, isGone)
  }

  /** A record comes back into its whole; when that in which it lay is gone, it stands beside it. */
  placed(owner: Owner, row: Fields): Fields {
    const isSeen = this.subjects.every(name => this.finds(name, { reader: owner }, row))
    if (!isSeen || this.lacksWhole(owner, row)) refuse('它所在的内容也已删除，请先恢复那一项')
    const isLying = this.inner && this.first(owner, sql`id = ${row[this.inner]}`)
    return this.inner && !isLying ? { ...row, [this.inner]: null } : row
  }
}
