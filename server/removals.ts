// How records go, and come back: into the trash and out of it. Parts go and come with their whole.

import { verdict } from '#core/change'
import { trashCodeOf } from '#core/kinds'
import { type Fields, type Id, idOf } from '#core/value'
import { sql } from './database'
import { anything, Field, id, type Shape, text, whole } from './fields'
import { entryWith, hide, kindsWith, show } from './hidden'
import { type Deletion, kinds, type Removed, type Row } from './kinds'
import { versionAt } from './newer'
import { isFromGap } from './numbers'
import type { Owner } from './owner'
import { missing, refuse } from './refusal'
import { wasOf } from './room'
import { quoted, tempId } from './rows'
import { Writes } from './writes'

/** A number, or the name of a newer kind. */
const kindCode = new Field<Id>('INTEGER', value => idOf(value) || undefined, 0)
/** What the trash keeps of a deletion. */
export const trashFields = {
  dataType: kindCode,
  dataTitle: text(100),
  rows: anything(Infinity),
  /** Which one deleted it: that one knew all that it had written there before. */
  device: text(100),
  /** When it did so, in milliseconds; 0 where an older server didn't note it. */
  deletedAt: whole,
  /** By these ids the deleted record is asked for. */
  recordId: id,
  tempId,
}
const firstOf = ({ rows }: Deletion) => (rows as Removed[])[0]!
const deviceOf = ({ device }: Owner) => device?.id ?? ''

/** The trash: a kind of records itself, and so declared in `records`. */
const trash = () => kinds.get('trash') as unknown as Writes<typeof trashFields>

/** A record as it was when it was deleted. An encrypted one lies in the trash as one sealed text. */
const opened = (owner: Owner, { sealed, ...row }: Fields): Fields =>
  sealed ? { ...row, ...owner.db.vault.open(String(sealed)) } : row

/** What a list of the trash calls it. An encrypted record's own title stands nowhere else. */
export function deletedTitle(owner: Owner, { rows, dataTitle }: Row<typeof trashFields>) {
  const [first] = rows as Removed[]
  const isReadable = first?.row.sealed && owner.db.vault.hasKey
  return (isReadable && kinds.get(first.kind)?.titleOf(opened(owner, first.row))) || dataTitle
}

/** The deletion in which a record went, by itself or as a part of another one. */
export const deletionOf = (owner: Owner, kind: string, id: number) =>
  trash().first(owner, { dataType: trashCodeOf(kind), recordId: id })?.id ?? entryWith(owner, kind, id)

/** Puts a deleted record back where it was, with its parts. */
export function restore(owner: Owner, entry: number) {
  const { db } = owner
  const { rows } = trash().first(owner, { id: entry }) ?? refuse(missing, verdict.gone)
  // what was deleted until January 2027 has its parts among them
  for (const [i, { kind, row }] of (rows as Removed[]).entries()) {
    const whole = opened(owner, row)
    const records = kinds.get(kind)
    const back = { ...whole, version: versionAt(owner, Number(whole.version)) }
    const id = records?.insert(owner, i ? whole : records.placed(owner, back))
    if (id && !i) records?.noteThere(owner, id)
  }
  const parts = kindsWith(db, entry)
  for (const kind of parts) kind.tellOfParts(owner, entry, false)
  show(db, entry)
  for (const kind of parts) kind.checkNumber(owner)
  return trash().removeForGood(owner, entry)
}

export class Removals<S extends Shape> extends Writes<S> {
  /** Puts a record into the trash, with its parts. */
  throwAway(owner: Owner, id: number, by = { device: deviceOf(owner), deletedAt: owner.at }): true {
    const { encrypted } = this.options
    const { db } = owner
    const row = this.get(owner, id)
    const kept = { ...(encrypted ? { id, sealed: db.vault.seal(row) } : row), written: this.signaturesOf(owner, id) }
    const entry = trash().create(owner, {
      dataType: trashCodeOf(this.kind),
      dataTitle: encrypted ?? this.titleOf(row),
      rows: [{ kind: this.kind, row: kept }],
      device: by.device,
      deletedAt: by.deletedAt,
      recordId: id,
      tempId: encrypted ? '' : (row.tempId ?? ''),
    })
    this.takeParts(owner, [id], (kind, ids) => hide(db, entry, kind, ids))
    for (const kind of kindsWith(db, entry)) kind.tellOfParts(owner, entry, true)
    // the last to go: by it others hear of its parts
    db.run(sql`DELETE FROM ${this.table} WHERE id = ${id}`)
    return true
  }

  /**
   * Deletes a record with its parts. What devices write offline waits in the trash; what is written online does so only
   * where its user deletes it himself, and has written in it: see `device.remove`.
   */
  remove(owner: Owner, id: number): true {
    return this.options.offline ? this.throwAway(owner, id) : this.removeForGood(owner, id)
  }

  /** Deletes many, one in each of a call's `steps`: others come in between, and may have deleted some. */
  *removals(owner: Owner, ids: Iterable<number>) {
    for (const id of ids) yield () => this.first(owner, sql`id = ${id}`) && this.remove(owner, id)
  }

  /** A record that lies in the trash, and which entry there holds it. */
  protected deleted(owner: Owner, name: 'recordId' | 'tempId', value: Id) {
    if (!value) return undefined
    const found = trash().first(owner, sql`dataType = ${trashCodeOf(this.kind)} AND ${quoted(name)} = ${value}`)
    return found && { entry: found.id, device: found.device, row: opened(owner, (found.rows as Removed[])[0]!.row) }
  }

  /** A record as it is or, from the trash, as it was when it was deleted. */
  lastKnown(owner: Owner, id: Id): Fields | undefined {
    return this.first(owner, sql`id = ${id}`) ?? this.deleted(owner, 'recordId', id)?.row
  }

  /** Brings a record back, if it lies in the trash by itself. */
  recall(owner: Owner, id: number) {
    const deleted = !this.first(owner, sql`id = ${id}`) && this.deleted(owner, 'recordId', id)
    if (deleted) restore(owner, deleted.entry)
  }

  /**
   * Something is written into a record, or becomes a part of it: so it comes back from the trash, and before it whatever it
   * went with or lies in. Answers these deletions, the outermost first: some of them hold all the same (`deleteAgain`).
   * Nothing, if it is in no trash either.
   */
  reopen(owner: Owner, id: number): Deletion[] | undefined {
    if (this.first(owner, sql`id = ${id}`)) return []
    const entry = deletionOf(owner, this.kind, id)
    if (!entry) return undefined
    const deletion = trash().get(owner, entry)
    const { kind, row } = firstOf(deletion)
    const outer = kinds.get(kind)!.reopenWholes(owner, opened(owner, row))
    restore(owner, entry)
    return [...outer, deletion]
  }
  /** The same for all that a record lies in. Only a new one wants also the one of its own kind: others do without that. */
  reopenWholes(owner: Owner, row: Fields, isNew = false): Deletion[] {
    const names = isNew && this.inner ? [...this.wholes, this.inner] : this.wholes
    return names.flatMap(name => {
      const [whole, id] = [kinds.get(this.fields[name]!.parent!)!, Number(row[name])]
      // a device that keeps it makes it anew
      const code = () => (this.isOffline && whole.wasHere(owner, id) ? verdict.wholeless : verdict.gone)
      return id ? (whole.reopen(owner, id) ?? refuse(missing, code())) : []
    })
  }

  protected isFree({ db }: Owner, id: number) {
    return !db.get(sql`SELECT 1 FROM ${this.table} WHERE id = ${id}`)
  }
  /** Whether an id was once that of a record of his, here or in a state that was lost. */
  wasHere(owner: Owner, id: number) {
    return wasOf(owner, this.kind, id) || (isFromGap(owner.db, id, this.kind) && this.isFree(owner, id))
  }
}

/**
 * Of deletions, the outermost first, those that hold though something was written there: what this device deleted itself after
 * that, since it had read it, and what that lies in.
 */
export function stillMeant(owner: Owner, deletions: readonly Deletion[]) {
  const isMeant = ({ device, deletedAt }: Deletion) =>
    device === deviceOf(owner) && (!deletedAt || owner.at < deletedAt)
  return deletions.slice(0, deletions.map(isMeant).lastIndexOf(true) + 1)
}

/** Deletes once more what was reopened, with what was written there. It counts as deleted by whoever did it first. */
export function deleteAgain(owner: Owner, deletions: readonly Deletion[]) {
  for (const deletion of [...deletions].reverse())
    kinds.get(firstOf(deletion).kind)!.throwAway(owner, deletion.recordId, deletion)
}
