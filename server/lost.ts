// What a device still holds when the database was put back from a copy, and the state that had told it is lost.
import type { Replaced } from '#core/change'
import { type Fields, idOf, isEqual, listOf } from '#core/value'
import { sql } from './database'
import { dateTime, readAll, whole } from './fields'
import type { AnyRecords } from './kinds'
import { lastTexts, type Signatures, versionAt } from './newer'
import { isFromGap, isFromLost } from './numbers'
import { type Owner, ownerOf } from './owner'
import { missing, refuse } from './refusal'
import { replaced, tempId } from './rows'

const none = new URLSearchParams()
const about = { createTime: dateTime, updateTime: dateTime, version: whole, tempId, replaced }

/**
 * Takes a record as it was told, with the fields that only the server writes, too: it is the user's own. It counts as
 * written when it was; whatever somebody has changed since the loss is weighed against it.
 */
export function giveBack(user: Owner, kind: AnyRecords, told: Fields) {
  const { db, zone } = user
  const [row, { version, ...kept }] = [readAll(kind.fields, told, zone) as Fields, readAll(about, told, zone)]
  if (!isFromLost(db, version, kind.kind)) return
  const former = Number(idOf(told.id))
  const find = () => kind.find(user, sql`id = ${former}`)[0]?.id ?? kind.same(user, { ...row, tempId: kept.tempId })
  const then = ownerOf(user.id, db, version, zone)
  // it may have been made again since the loss, and been deleted
  if (find() === undefined)
    for (const id of [former, kept.tempId && kind.idOf(user, kept.tempId)]) if (id) kind.recall(then, id)
  const id = find()

  if (id !== undefined) {
    const [there, signatures]: [Fields, Signatures] = [{ ...kind.get(user, id) }, kind.signaturesOf(user, id)]
    // ids, too, follow the clock: one that was made since the loss is news in all its fields
    const versionOf = (name: string) => signatures[name]?.[1] ?? (id > version ? id : 0)
    const differing = Object.entries(row).filter(([name, value]) => !isEqual(value, there[name]))
    // the device knew what was written before the loss, but not what another one has given back since: where the server was
    // put back twice, that may come from a state that this device never had
    const isKnown = ([name]: [string, unknown]) =>
      versionOf(name) <= version && !isFromLost(db, versionOf(name), kind.kind)
    const [known, others] = [differing.filter(isKnown), differing.filter(each => !isKnown(each))]
    const write = (values: typeof differing, before: Fields, as: { version?: number }) => {
      const device = { id: '', window: '', at: user.at, seen: version, seenFields: none, seenParts: none, ...as }
      const sent = { ...Object.fromEntries(values), before }
      if (values.length) kind.device.update({ ...then, device }, id, sent)
    }
    write(known, there, { version })
    // what comes together only now is news to every device
    write(others, Object.fromEntries(others.map(([name]) => [name, ''])), {})
    const now = { ...kind.get(user, id) }
    const texts = [...listOf(kept.replaced), ...listOf(now.replaced)] as Replaced[]
    kind.update(user, id, {}, lastTexts(texts, now, kind.fields))
    kind.noteThere(then, id)
    return
  }
  const wholes = Object.entries(kind.fields).filter(([name, { parent }]) => parent && row[name])
  if (kind.lacksWhole(user, row) && !wholes.every(([name, { parent }]) => isFromGap(db, Number(row[name]), parent)))
    refuse(missing)
  const written = Object.fromEntries(['id', ...Object.keys(kind.fields)].map(name => [name, [version, version, '']]))
  const replaced = lastTexts(listOf(kept.replaced) as Replaced[], row, kind.fields)
  kind.insert(user, { ...row, ...kept, replaced, version: versionAt(user), written, id: kind.lostId(user, former) })
}
