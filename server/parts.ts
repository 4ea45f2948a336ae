// Records that are parts of others: where they may be put.
import { verdict } from '#core/change'
import type { Fields } from '#core/value'
import { sql } from './database'
import type { Field, Shape } from './fields'
import { kinds, type Reader } from './kinds'
import type { Owner } from './owner'
import { missing, refuse } from './refusal'
import { nameOf, Rows } from './rows'

/** So many lie one in another. */
const deepest = 50
/** So many parts has one whole: they are deleted and brought back with it, all at once. */
const mostParts = 5000

export class Parts<S extends Shape> extends Rows<S> {
  /** The fields that name what a record is a part of, and the one that names another of its own kind, in which it lies. */
  protected readonly wholes = this.named(({ parent }) => parent !== undefined && parent !== this.kind)
  private readonly inner = this.named(({ parent }) => parent === this.kind)[0] ?? ''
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
   * A record is a part of what its owner has, and speaks only of what he sees. It lies in another one of the same whole,
   * never in one that lies in itself.
   */
  checkPlace(owner: Owner, now: Fields, before?: Fields) {
    const isNew = (name: string) => now[name] !== before?.[name]
    const isSeen = this.subjects.filter(isNew).every(name => this.finds(name, { reader: owner }, now))
    if (!isSeen || (this.wholes.some(isNew) && this.lacksWhole(owner, now))) refuse(missing, verdict.gone)
    const isFull = (name: string) => this.count(owner, sql`${nameOf(name)} = ${now[name]}`) >= mostParts
    if (this.wholes.some(name => isNew(name) && isFull(name))) refuse(`最多放 ${mostParts} 项`)

    const { inner } = this
    if (!inner || ![inner, ...this.wholes].some(isNew)) return
    let above = now
    for (let depth = 0; above[inner]; depth++) {
      above = { ...this.first(owner, sql`id = ${above[inner]}`) }
      const isElsewhere = this.wholes.some(name => above[name] !== now[name])
      if (isElsewhere || above.id === now.id || depth === deepest) refuse('不能放在这里')
    }
  }

  protected lyingIn(owner: Owner, id: number) {
    return this.inner ? this.find(owner, sql`${nameOf(this.inner)} = ${id}`) : []
  }

  /** A record comes back into its whole; when that in which it lay is gone, it stands beside it. */
  placed(owner: Owner, row: Fields): Fields {
    if (this.lacksWhole(owner, row)) refuse('它所在的内容也已删除，请先恢复那一项')
    const isLying = this.inner && this.first(owner, sql`id = ${row[this.inner]}`)
    return this.inner && !isLying ? { ...row, [this.inner]: null } : row
  }
}
