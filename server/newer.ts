// Devices write when they can: which of two writes to a field counts is not told by which comes first.
import type { Replaced } from '#core/change'
import { digestOf, type Fields, isEqual } from '#core/value'
import { type Sql, sql } from './database'
import type { Shape } from './fields'
import { lastCount } from './numbers'
import type { Owner } from './owner'

/** Of a field: when it was last changed, by the server's clock, as which version of its record, and by which device. */
export type Signature = [at: number, version: number, device: string, texts?: Writer[]]
/** Who wrote a text in a list, as which version of its record. */
type Writer = [version: number, device: string]
/** Of each field that was ever changed. They stand beside each record, in the column `written`, and go out to nobody. */
export type Signatures = Record<string, Signature>
/** Among these it stands who made a part of something: that one may be deleted by somebody who hasn't heard of the part. */
export const made = ''
/** And here, whose texts gave way to others: they are deleted only by somebody who could read them in the history. */
const gaveWay = 'replaced'
export const isTextOf = (fields: Shape, name: string) =>
  name === made || name === gaveWay || Boolean(fields[name]?.isByHand)

const unsigned: Signature = [0, 0, '']
/** When a field was written. What lies ahead was written before the server's clock was put back, and is long ago. */
const timeOf = ({ db }: Owner, [at]: Signature) => (at > db.clock() ? 0 : at)

/** A write is newer when it was made later, or by someone who had the other one before him. */
export const isNewer = (owner: Owner, last = unsigned) =>
  owner.at >= timeOf(owner, last) || (owner.device?.seen ?? 0) >= last[1]

/** Whether another device wrote it, and this one says that it hasn't seen that. */
export const isUnread = ({ device }: Owner, name: string, [, version, by]: Signature) =>
  device?.seen !== undefined && by !== device.id && version > Number(device.seenFields.get(name) ?? device.seen)

/**
 * In a list things are also ticked, and what two devices added stands side by side: who last wrote a text in it is known of
 * two devices, so that each of them can tell what the others wrote. Signatures that say nothing of it count as texts.
 */
const writersOf = (signature?: Signature): Writer[] =>
  signature?.[3] ?? (signature ? [[signature[1], signature[2]]] : [])

/** Whether another device wrote a text there since this one last heard of it, up to the version that it has `seen`. */
export const hasUnreadText = ({ device }: Owner, signature: Signature, seen: number) =>
  writersOf(signature).some(([version, by]) => by !== device?.id && version > seen)

/** So many texts of a field are kept beside its record that others took the place of. */
const mostReplaced = 10
/**
 * Of the texts that others took the place of, those that are kept beside the record: the last few of each field, each once,
 * and none that stands in the record again.
 */
export function lastTexts(texts: readonly Replaced[], row: Fields, fields: Shape) {
  const inOrder = [...texts].sort((a, b) => a.at - b.at) // a device may send an old one late
  const after = (all: readonly Replaced[], i: number) => all.slice(i + 1).filter(({ field }) => field === all[i]!.field)
  // server and device may hold the same ones: each counts once
  const last = inOrder
    .filter(
      ({ field, text }, i) =>
        fields[field]?.typed(row[field]) !== text && !after(inOrder, i).some(each => each.text === text),
    )
    .filter((_, i, each) => after(each, i).length < mostReplaced)
  return last.length ? last : null
}

/** Whether this is the text that a writer says he had before him; of a long one he tells the digest. */
const isKnown = (text: string, known = '') => [text.trim(), digestOf(text.trim())].includes(known.trim())

/**
 * What becomes of a device's write to a record: the values that stand from now on, and the texts that gave way to others
 * unread. `toldBefore` is what the writer says that he had before him in these fields.
 */
export function weigh(
  owner: Owner,
  fields: Shape,
  row: Fields,
  signatures: Signatures,
  values: Fields,
  toldBefore: Fields,
) {
  // who brings an earlier version of a deleted record back hasn't had before him what lies in the trash
  const nothing = owner.device?.seen === 0 ? Object.fromEntries(Object.keys(values).map(name => [name, ''])) : {}
  const before: Fields = { ...nothing, ...toldBefore }
  const standing: Fields = {}
  /** Of fields that hold several things: what became of them. */
  const joined: Fields = {}
  let replaced = [...((row.replaced as Replaced[] | null) ?? [])]
  const own = owner.device?.id ?? ''
  for (const [name, value] of Object.entries(values)) {
    const [field, last] = [fields[name], signatures[name]]
    const wins = isNewer(owner, last)
    if (field?.merge && name in before) {
      const sides = wins ? ([row[name], value] as const) : ([value, row[name]] as const)
      const both = field.read(field.merge(before[name], ...sides), owner.zone)
      joined[name] = both
      if (!isEqual(both, row[name])) standing[name] = both // else it stays the other's
    } else if (wins) standing[name] = value

    if (!field?.isByHand) continue
    const [present, text] = [field.typed(row[name]), field.typed(value)]
    const known = name in before ? field.typed(before[name]) : undefined
    const [at, , deviceId] = last ?? [0, 0, '']
    // he has gone on writing: his own former text isn't lost on him
    replaced = replaced.filter(each => each.field !== name || each.deviceId !== own || !isKnown(each.text, known))
    if (present === text) continue
    /** Whether a part of it gave way: put in once more, it would change what stands there now. */
    const isLost = (side: unknown) =>
      !(name in joined) || !isEqual(field.merge!(before[name], joined[name], side), joined[name])
    const isRead = known === undefined ? !last || !isUnread(owner, name, last) : isKnown(present, known)
    // his device tells him what others have replaced: from the trash he did so himself
    const by = deviceId === own && !(name in toldBefore) ? '' : deviceId
    if (wins && present && !isRead && isLost(row[name])) replaced.push({ field: name, text: present, at, deviceId: by })
    if (!wins && text && isLost(value)) replaced.push({ field: name, text, at: owner.at, deviceId: own })
  }
  return { standing, replaced: lastTexts(replaced, { ...row, ...standing }, fields) }
}

/**
 * A record's next version: the moment at which the server hears of the write, whenever that was made. It is a count, too:
 * one that a copy of the database knows isn't given again, or nobody would see that the write was lost with what came after
 * that copy.
 */
export const versionAt = ({ db, device, at }: Owner, before = 0) =>
  Math.max(device?.at ?? at, before + 1, lastCount(db) + 1)

export function signaturesOf({ db }: Owner, table: Sql, id: number): Signatures {
  const found = db.get<{ written: string | null }>(sql`SELECT written FROM ${table} WHERE id = ${id}`)
  return JSON.parse(found?.written ?? '{}')
}

/** The signatures of a record once these fields of it have been written, too; of lists it is told what was only `ticked`. */
export function sign(
  owner: Owner,
  signatures: Signatures,
  names: string[],
  version: number,
  lists: Readonly<Record<string, 'ticked' | 'written'>> = {},
): Signatures {
  const device = owner.device?.id ?? ''
  const signed = names.map((name): [string, Signature] => {
    const before = signatures[name]
    const at = Math.max(owner.at, timeOf(owner, before ?? unsigned))
    if (!lists[name]) return [name, [at, version, device]]
    const writers = writersOf(before)
    const other = writers.find(([, by]) => by !== device)
    const texts: Writer[] = lists[name] === 'ticked' ? writers : [[version, device], ...(other ? [other] : [])]
    return [name, [at, version, device, texts]]
  })
  return { ...signatures, ...Object.fromEntries(signed) }
}

/** The signatures of a record when these texts in it have given way, too. */
export function signReplaced(
  signatures: Signatures,
  { replaced }: Fields,
  now: readonly Replaced[],
  version: number,
): Signatures {
  const before = new Set((replaced as Replaced[] | null)?.map(({ at, text }) => at + text))
  const added = now.filter(({ at, text, deviceId }) => deviceId && !before.has(at + text))
  const writers = new Map(writersOf(signatures[gaveWay]).map(([version, by]) => [by, version]))
  for (const { deviceId } of added) writers.set(deviceId, version)
  const texts = [...writers].map(([by, version]): Writer => [version, by])
  return added.length ? { ...signatures, [gaveWay]: [0, version, '', texts] } : signatures
}
