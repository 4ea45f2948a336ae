// Brings back what a backup holds and its user no longer has. However often he asks, he has it once.
import type { DateTime } from '#core/date'
import { declaredKinds } from '#core/kinds'
import { type Fields, fieldsOf, idOf } from '#core/value'
import { sql } from '../database'
import { anything, dateTime, id, list, readAll, text } from '../fields'
import { erase } from '../hidden'
import { type AnyRecords, kinds } from '../kinds'
import { versionAt } from '../newer'
import { houseOf, type Owner } from '../owner'
import { deletionOf, records, restore } from '../records'
import { missing, Refusal, refuse } from '../refusal'
import { wasOf } from '../room'
import { routes } from '../routes'
import { nameOf, tempId } from '../rows'

/**
 * What a record of a backup is here, where it can't keep its id: it is another account's, or was lost so long ago that
 * nobody knows whose it was. As long as it hasn't come, the records that name it do so by the id of this entry, below 0.
 */
const successors = records(
  'successor',
  { kind: text(20), former: id, now: id, account: text(50).or(null) },
  { index: ['former'], isNote: true },
)

/** Whether backups hold such records. */
const isKept = (kind: string) => declaredKinds.has(kind) || kind === 'automationRule'
const isThere = (user: Owner, kind: AnyRecords, record: number) => kind.find(user, sql`id = ${record}`).length > 0

/** The fields by which records name others, with the kinds of these and the form of their ids. */
const namesIn = ({ fields }: AnyRecords) =>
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
          sql`UPDATE ${nameOf(other.kind)} SET ${nameOf(name)} = ${form(to)}
            WHERE owner = ${owner} AND ${nameOf(name)} = ${form(from)}`,
        )
}

/** `account` is the one that the backup was made of; null for the user's own. */
function restorer(user: Owner, account: string | null) {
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
    for (const [name, { namesRecords }] of Object.entries(kind.fields))
      if (namesRecords)
        row[name] = String(row[name]).replace(/(?<="(\w+)Id":"?)\d+/g, (id, named: string) =>
          kinds.has(named) ? String(idHere(named, Number(id))) : id,
        )
    if (kind.lacksWhole(user, row)) refuse(missing)

    const { createTime, updateTime, ...stored } = readAll(
      { createTime: dateTime, updateTime: dateTime, tempId },
      record,
      user.zone,
    )
    const past = (time: DateTime | null) => (time && time < user.now ? time : user.now)
    return { ...row, ...stored, createTime: past(createTime), updateTime: past(updateTime), version: versionAt(user) }
  }

  /** Answers whether something had to be done. */
  return (kind: AnyRecords, record: Fields) => {
    const former = Number(idOf(record.id)) || refuse('记录没有编号')
    const isNamed = successors.first(user, { kind: kind.kind, former, account }) !== undefined
    const id = idHere(kind.kind, former)
    if (isThere(user, kind, id)) return false
    const deletion = deletionOf(user, kind.kind, id)
    if (deletion) return restore(user, deletion)

    const row = read(kind, record)
    const same = kind.same(user, row)
    const there = same && kind.get(user, same)
    // one of the categories, say, that a new account finds: it gives way, as long as nobody has touched it
    const givesWay = there && there.tempId === row.tempId && there.createTime === there.updateTime
    const now = there && !givesWay ? there.id : kind.insert(user, id > 0 ? { ...row, id } : row)
    if (givesWay) {
      kind.removeForGood(user, there.id)
      rename(user, kind.kind, there.id, now)
    }
    if (id < 0) successors.update(user, -id, { now })
    else if (now !== id) successors.create(user, { kind: kind.kind, former: id, now })
    if (isNamed && now !== id) rename(user, kind.kind, id, now)
    return !there || Boolean(givesWay)
  }
}

export default routes('/tallora/backup', {
  /** One that is refused stops none of the others. */
  'POST /restore': {
    longest: 4_000_000,
    body: { dataType: text(50), account: text(50).or(null), records: list(anything(200_000), 50).named('记录') },
    prepare: async ({ user, body: { dataType, account, records }, steps }) => {
      const kind = (isKept(dataType) && kinds.get(dataType)) || refuse('暂不支持恢复这类数据')
      await steps(erase(user.db)) // what comes back may take the place of what was deleted for good
      const bringBack = restorer(user, account)
      const refused: { id: unknown; msg: string }[] = []
      let restored = 0
      const attempt = (record: Fields) => () => {
        try {
          if (user.db.transaction(() => bringBack(kind, record))) restored++
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          refused.push({ id: record.id, msg: error.message })
        }
      }
      await steps(records.map(fieldsOf).map(attempt))
      return () => ({ restored, refused })
    },
  },
})
