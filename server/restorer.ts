// How a record of a backup comes back: with the ids and the files that its user has here, and once, however often he asks.
import type { DateTime } from '#core/date'
import { declaredKinds } from '#core/kinds'
import { type Fields, idOf, isEqual } from '#core/value'
import { sql } from './database'
import { dateTime, id, readAll, text } from './fields'
import { type Keeper, ownAddress, uploadIn } from './files'
import { type AnyRecords, kinds } from './kinds'
import { lastTexts, versionAt } from './newer'
import { houseOf, type Owner } from './owner'
import { records } from './records'
import { missing, refuse } from './refusal'
import { deletionOf, restore } from './removals'
import { wasOf } from './room'
import { quoted, tempId } from './rows'

const withFiles = (record: Fields, toOwn: (address: string) => string) => {
  const text = JSON.stringify(record)
  return text.includes('/infra/file/') ? (JSON.parse(text.replace(uploadIn, toOwn)) as Fields) : record
}

/**
 * What a record of a backup is here, where it can't keep its id: it is another account's, or was lost so long ago that
 * nobody knows whose it was. As long as it hasn't come, the records that name it do so by the id of this entry, below 0.
 */
const successors = records(
  'successor',
  { kind: text(20), former: id, now: id, account: text(50).or(null) },
  // all that an account may hold comes into another one, perhaps twice
  { index: ['former'], isNote: true, most: 400_000 },
)

export const isKept = (kind: string) => kinds.get(kind)?.backupLabel !== undefined
const isThere = (user: Owner, kind: AnyRecords, record: number) => kind.find(user, sql`id = ${record}`).length > 0

/** So many others a text may name: each of them is looked for. */
const mostNamed = 100

/** The fields by which records name others, with the kinds of these and the form of their ids. */
export const namesIn = ({ fields }: AnyRecords) =>
  Object.entries(fields).flatMap(([name, { parent, tie, column }]) => {
    const named = parent ?? tie?.kind
    return named ? [{ name, named, form: column === 'TEXT' ? String : Number }] : []
  })

/** Whoever names a record by one id names it by another from now on. */
function rename({ db, id: owner }: Owner, kind: string, from: number, to: number) {
  for (const other of kinds.values())
    for (const { name, named, form } of namesIn(other))
      if (named === kind)
        db.run(
          sql`UPDATE ${quoted(other.kind)} SET ${quoted(name)} = ${form(to)}
            WHERE owner = ${owner} AND ${quoted(name)} = ${form(from)}`,
        )
}

/** The fields that say themselves what stands there: others are the server's, or repeat what a named record says. */
function saidIn({ kind, fields }: AnyRecords) {
  const repeated = Object.keys(declaredKinds.get(kind)?.copies ?? {})
  return Object.keys(fields).filter(name => !fields[name]!.isLocked && !repeated.includes(name))
}

/**
 * `account` is the one that the backup was made of; null for the user's own. `toOwn` tells by which address he has a
 * picture or recording.
 */
export function restorer(keeper: Keeper, account: string | null, toOwn: (address: string) => string) {
  const { user } = keeper
  const isOwn = (kind: string, id: number) =>
    [user, houseOf(user)].some(owner => isThere(owner, kinds.get(kind)!, id)) ||
    wasOf(user, kind, id) ||
    deletionOf(user, kind, id) !== undefined

  function presentId(kind: string, id: number): number {
    const successor = successors.first(user, { kind, former: id, account: null })
    return successor && successor.now !== id ? presentId(kind, successor.now) : id
  }
  /** Below 0, as long as it hasn't come. */
  function idHere(kind: string, former: number): number {
    const successor = successors.first(user, { kind, former, account })
    if (successor) return successor.now ? presentId(kind, successor.now) : -successor.id
    return !account && isOwn(kind, former) ? former : -successors.create(user, { kind, former, account })
  }

  /** All fields, those that only the server writes too: the record is the user's own. It names others as they are here. */
  function read(kind: AnyRecords, record: Fields): Fields {
    const row: Fields = readAll(kind.fields, record, user.zone)
    for (const { name, named, form } of namesIn(kind)) {
      // another account isn't in the families of the first one
      if (account && !isKept(named)) row[name] = kind.fields[name]!.initial
      else if (Number(row[name])) row[name] = form(idHere(named, Number(row[name])))
    }
    for (const [name, { namesRecords, isLocked, initial, label }] of Object.entries(kind.fields)) {
      // what everybody may see doesn't say that it came with the server, say
      if (isLocked && kind.audience?.isPublic) row[name] = initial
      let count = 0
      if (namesRecords)
        row[name] = String(row[name]).replace(/(?<="(\w+)Id":"?)\d+/g, (id, named: string) => {
          if (++count > mostNamed) refuse(`${label}最多涉及 ${mostNamed} 条记录`)
          return kinds.has(named) ? String(idHere(named, Number(id))) : id
        })
    }
    if (kind.lacksWhole(user, row)) refuse(missing)

    const { createTime, updateTime, ...stored } = readAll(
      { createTime: dateTime, updateTime: dateTime, tempId },
      record,
      user.zone,
    )
    const past = (time: DateTime | null) => (time && time < user.now ? time : user.now)
    return { ...row, ...stored, createTime: past(createTime), updateTime: past(updateTime), version: versionAt(user) }
  }

  /** One that came back by an earlier version of the server may still name another account's files. */
  function takeFiles(kind: AnyRecords, id: number) {
    const present: Fields = { ...kind.get(user, id) }
    const own = withFiles(present, toOwn)
    const changed = Object.keys(kind.fields).filter(name => !isEqual(own[name], present[name]))
    if (changed.length) kind.update(user, id, Object.fromEntries(changed.map(name => [name, own[name]])))
  }
  /** What people added to a list since stays in it; nothing, when the record is as the backup has it. */
  function differing(kind: AnyRecords, id: number, record: Fields) {
    const present: Fields = { ...kind.get(user, id) }
    const row = read(
      kind,
      withFiles(record, address => ownAddress(keeper, address) ?? address),
    )
    for (const [name, field] of Object.entries(kind.fields))
      if (field.isByHand && field.merge && !isEqual(row[name], present[name]))
        row[name] = field.read(field.merge('', present[name], row[name]), user.zone)
    Object.assign(row, kind.audience?.allowedMarks?.(user, row, present, kind.kind, false))
    return saidIn(kind).some(name => !isEqual(row[name], present[name])) ? { row, present } : undefined
  }
  /** As the backup has it; texts that give way to that stay beside the record. */
  function bringOver(kind: AnyRecords, id: number, record: Fields) {
    const { row, present } = differing(kind, id, withFiles(record, toOwn)) ?? {}
    if (!row || !present) return
    const signatures = kind.signaturesOf(user, id)
    const texts = saidIn(kind).flatMap(name => {
      const { isByHand, typed } = kind.fields[name]!
      const [at, , deviceId] = signatures[name] ?? [user.at, 0, '']
      const text = typed(present[name])
      return isByHand && text && text !== typed(row[name]) ? [{ field: name, text, at, deviceId }] : []
    })
    const { replaced = [] } = kind.get(user, id)
    kind.update(user, id, row, lastTexts([...(replaced ?? []), ...texts], row, kind.fields))
  }

  /** `isOver`: also where the user has changed it since. Answers whether something came back, and whether it differs. */
  return (kind: AnyRecords, told: Fields, isOver: boolean) => {
    const former = Number(idOf(told.id)) || refuse('记录没有编号')
    kind.makeFirst(user) // later it might find no room
    const isNamed = successors.first(user, { kind: kind.kind, former, account }) !== undefined
    const id = idHere(kind.kind, former)
    const deletion = isThere(user, kind, id) ? undefined : deletionOf(user, kind.kind, id)
    if (deletion) restore(user, deletion)
    if (deletion || isThere(user, kind, id)) {
      takeFiles(kind, id)
      const differs = !!differing(kind, id, told)
      if (differs && isOver) bringOver(kind, id, told)
      return { id, isRestored: !!deletion || (differs && isOver), differs: differs && !isOver }
    }

    const record = withFiles(told, toOwn)
    const row = read(kind, record)
    const same = kind.same(user, row)
    const there = same && kind.get(user, same)
    // one of the categories, say, that a new account finds: it gives way, as long as nobody has touched it
    const givesWay = there && there.tempId === row.tempId && there.createTime === there.updateTime
    const isFree = id > 0 && !isThere(houseOf(user), kind, id) // it may be the number of one that came with the server
    const now = there && !givesWay ? there.id : kind.insert(user, isFree ? { ...row, id } : row)
    if (givesWay) {
      kind.removeForGood(user, there.id)
      rename(user, kind.kind, there.id, now)
    }
    if (id < 0) successors.update(user, -id, { now })
    else if (now !== id) successors.create(user, { kind: kind.kind, former: id, now })
    if (isNamed && now !== id) rename(user, kind.kind, id, now)
    const stays = there && !givesWay
    return { id: now, isRestored: !stays, differs: !!stays && !!differing(kind, now, told) }
  }
}
