// What people's devices ask for. They write late, twice and several at once, keep copies, and may ask for a record that
// another one shares.
import { isEdit, isTempId, verdict } from '#core/change'
import { calledAs } from '#core/kinds'
import { ticked } from '#core/merge'
import { type Fields, type Id, isEqual } from '#core/value'
import { sql } from './database'
import type { Shape, Values } from './fields'
import { type Deletion, kinds, type Row } from './kinds'
import { isNewer, isUnread, weigh } from './newer'
import { isFromGap } from './numbers'
import { noteOtherwise } from './otherwise'
import type { Owner } from './owner'
import { missing, Refusal, refuse } from './refusal'
import { deleteAgain, Removals, stillMeant } from './removals'
import { asGuest } from './room'
import { join, quoted } from './rows'
import { type Sent, sentOf, withIds } from './sent'

const day = 86_400_000
const keptForYou = '另一台设备刚改过它，已为你保留'
/** What one sees and may not change. */
const forbidden = ['没有权限', verdict.forbidden] as const

export class ForDevices<S extends Shape> extends Removals<S> {
  /** Reads what a device sends of a record. */
  readonly sent = sentOf(this.fields, this.options.shared)

  // Which record is meant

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

  /** The record that is there already, when it is made again: under the same name, or of a kind that has but one such. */
  same(owner: Owner, record: Fields) {
    const { one } = this.declared
    const made = record.tempId ? this.madeAs(owner, String(record.tempId)) : undefined
    if (made || !one) return made
    const alike = one.map(name => sql`${quoted(name)} IS ${record[name]}`)
    return this.first(owner, join(alike, ' AND '))?.id
  }

  /** Of a kind that has but one such: the record that has taken the place of a deleted one. */
  successorOf(owner: Owner, id: number): number | undefined {
    const isGone = this.declared.one && !this.first(owner, sql`id = ${id}`)
    const deleted = isGone ? this.deleted(owner, 'recordId', id) : undefined
    return deleted && this.same(owner, deleted.row)
  }

  /** The id that a record had before it was lost, or removed for good: it can have that again, if it is free. */
  lostId(owner: Owner, name: unknown): number | undefined {
    const id = Number(name)
    return id > 0 && this.isFree(owner, id) && this.wasHere(owner, id) ? id : undefined
  }

  /** The record that has got such an id again, through another device perhaps. */
  private givenBack(owner: Owner, name: unknown) {
    return isFromGap(owner.db, Number(name), this.kind) ? this.first(owner, sql`id = ${Number(name)}`)?.id : undefined
  }

  /** A record that comes again, after such a loss or after months, and was deleted meanwhile. */
  private deletedMeanwhile(user: Owner, { id, tempId }: Fields) {
    const isAgain = id !== undefined || Number(user.device?.at) - user.at > day
    if (!isAgain) return undefined
    return this.deleted(user, 'recordId', Number(id)) ?? this.deleted(user, 'tempId', String(tempId ?? ''))
  }

  // Of two writes the newer one counts

  /** What somebody wrote himself of this: a step that was only ticked is no text. */
  private textsIn(values: Fields, before: Fields) {
    const isText = (name: string) =>
      this.fields[name]?.isByHand && (!(name in before) || isEdit(before, { [name]: values[name] }))
    return Object.keys(values).filter(isText)
  }

  /**
   * Brings back a deleted record in which somebody wrote a text, or the whole with which it went. Answers what stays deleted
   * all the same, with that text in it, since he deleted it himself later.
   */
  private bringBack(owner: Owner, id: number, texts: string[]): Deletion[] {
    if (!texts.length) refuse(missing, verdict.gone)
    return stillMeant(owner, this.reopen(owner, id) ?? refuse(missing, verdict.homeless))
  }

  /** Writes what is newer than what stands there, and answers whether the record is there afterwards. */
  private writeNewer(owner: Owner, id: number, sent: Sent<S>) {
    const { before = {}, ...values } = withIds(owner, this.fields, sent)
    const texts = this.textsIn(values, before)
    const itsOwn = this.first(owner, sql`id = ${id}`) ? [] : this.bringBack(owner, id, texts)
    // it may have been moved, too, into something that is deleted by now
    const wholes = texts.length ? stillMeant(owner, this.reopenWholes(owner, values, true)) : []
    const deletions = [...wholes, ...itsOwn]
    const [row, signatures] = [this.get(owner, id), this.signaturesOf(owner, id)]
    const { standing, replaced } = weigh(owner, this.fields, row, signatures, values, before)
    this.update(owner, id, standing as Partial<Values<S>>, replaced)
    deleteAgain(owner, deletions)
    return !deletions.length
  }

  /**
   * A record is made that is there already: what is said of it now is written into that one. Under its own name it is only
   * sent again, after the first answer got lost: then nothing but a text may have changed, and all else has gone on since.
   */
  private writeInto(owner: Owner, id: number, record: Fields, isAgain: boolean, present: Fields = this.get(owner, id)) {
    const said = Object.entries(record).filter(([name, value]) => {
      const field = this.fields[name]
      return field && !isEqual(value, field.initial) && (field.isByHand || !isAgain)
    })
    if (said.every(([name, value]) => isEqual(value, present[name]))) return
    const before = Object.fromEntries(said.map(([name]) => [name, '']))
    this.writeNewer(owner, id, { ...Object.fromEntries(said), before } as Sent<S>)
  }

  /** Whether another device wrote a text in a record, or in a part of it, that this one hasn't heard of. */
  private isUnread(owner: Owner, id: number): boolean {
    const { seen, seenFields, seenParts } = owner.device ?? {}
    if (seen === undefined || !this.holdsTexts) return false
    let isIt = this.hasUnread(owner, [id], field => Number(seenFields?.get(field) ?? seen))
    this.takeParts(owner, [id], (kind, ids) => {
      const upTo = seenParts?.get(kind)
      isIt ||= Boolean(upTo) && kinds.get(kind)!.hasUnread(owner, ids, () => Number(upTo))
    })
    return isIt
  }

  // What others share

  /** In whose name someone writes a record that another one shares; nothing when it isn't such a one. */
  private makerOf(user: Owner, id: number, names: string[]): Owner | undefined {
    const { shared } = this.options
    if (!shared || this.first(user, sql`id = ${id}`)) return undefined
    const { userId = 0, sharedAs } = this.first({ reader: user }, sql`id = ${id}`) ?? {}
    if (!sharedAs) return undefined
    const open: string[] = [...(shared.members ?? []), ...(shared.ticks ?? [])]
    const changed = names.filter(name => name in this.fields)
    if (sharedAs === 'reader' || !changed.length || !changed.every(name => open.includes(name))) refuse(...forbidden)
    return { ...user, id: userId, guest: user.id }
  }

  /** Of lists in which others only tick things off: the list as it is now, with the ticks that were sent. */
  private withTicks(maker: Owner, id: number, sent: Sent<S>): Sent<S> {
    const names = (this.options.shared?.ticks ?? []).filter(name => name in sent)
    if (!names.length) return sent
    const now: Fields = this.get(maker, id)
    const { before = {} } = sent
    const ticks = names.map(name => [name, ticked(now[name], before[name] ?? now[name], sent[name])])
    const present = names.map(name => [name, now[name]])
    return { ...sent, ...Object.fromEntries(ticks), before: { ...before, ...Object.fromEntries(present) } }
  }

  /** The calls of devices. Functions of the same name beside these are the server's own. */
  readonly device = {
    /** Devices are told when a record is gone. */
    get: (user: Owner, name: Id): Row<S> =>
      this.first(this.options.shared ? { reader: user } : user, sql`id = ${this.idOf(user, name)}`) ??
      refuse(missing, verdict.gone),

    /** However often it comes, or from several devices where the kind has but one: it is there once. */
    create: (user: Owner, sent: Sent<S>): number => {
      const record: Fields = withIds(user, this.fields, sent)
      const made = record.tempId ? this.madeAs(user, String(record.tempId)) : undefined
      const there = made ?? this.givenBack(user, record.id) ?? this.same(user, record)
      if (there !== undefined) {
        this.writeInto(user, there, record, made !== undefined)
        return there
      }
      const deleted = this.deletedMeanwhile(user, record)
      if (deleted) {
        const id = Number(deleted.row.id)
        this.writeInto(user, id, record, true, deleted.row)
        return id
      }
      const meant = stillMeant(user, this.reopenWholes(user, record, true))
      if (meant.length && !this.options.offline) refuse(missing, verdict.gone)
      const id = this.create(user, record as Sent<S>, this.lostId(user, record.id))
      deleteAgain(user, meant) // it goes with what he had deleted himself
      return id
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
      const own = this.idOf(user, name) ?? 0
      const id = this.successorOf(user, own) ?? own
      const maker = this.makerOf(user, id, Object.keys({ ...sent, ...sent.named }))
      return maker
        ? asGuest(maker, () => this.writeNewer(maker, id, this.withTicks(maker, id, sent)))
        : this.writeNewer(user, id, sent)
    },

    /** It gives way to a text that the device doesn't know of, also in a part, and where the record was brought back since. */
    remove: (user: Owner, name: Id): true => {
      const { sharedAs, ...row } = this.device.get(user, name)
      if (sharedAs) refuse(...forbidden)
      const { id: back } = this.signaturesOf(user, row.id)
      const isBack = back && isUnread(user, 'id', back) && !isNewer(user, back)
      if (isBack || this.isUnread(user, row.id)) {
        const title = (this.options.encrypted ?? this.titleOf(row)) || calledAs(this.kind).label
        noteOtherwise(user, row.id, `“${title}”没有删除`, keptForYou)
        throw new Refusal(keptForYou, verdict.unread, true, { title })
      }
      return this.holdsTexts ? this.throwAway(user, row.id) : this.remove(user, row.id)
    },
  }
}
