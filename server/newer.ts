// Devices write when they can: which of two writes to a field counts is not told by which comes first.
import { type Sql, sql } from './database'
import type { Owner } from './owner'

/** Of each field that was changed: when, by the server's clock, as which version of its record, and by which device. */
export type Written = Record<string, [at: number, version: number, device: string]>

/** A write is newer when it was made later, or by someone who had the other one before him. */
export const isNewer = (owner: Owner, [at, version]: Written[string] = [0, 0, '']) =>
  owner.at >= at || (owner.device?.seen ?? 0) >= version

/** Whether another device wrote it, and this one says that it hasn't seen that. */
export const isUnread = ({ device }: Owner, name: string, [, version, by]: Written[string]) =>
  device?.seen !== undefined && by !== device.id && version > Number(device.seenFields.get(name) ?? device.seen)

/** By the moment at which the server hears of a write, whenever it was made. */
export const versionAt = ({ device, at }: Owner, before = 0) => Math.max(device?.at ?? at, before + 1)

/** Stands beside each record, and goes out to nobody. */
export function writtenOfAll({ db }: Owner, table: Sql, ids: number[]) {
  const found = db.all<{ id: number; written: string | null }>(sql`SELECT id, written FROM ${table} WHERE id IN ${ids}`)
  return new Map(found.map(({ id, written }) => [id, JSON.parse(written ?? '{}') as Written]))
}
export const writtenOf = (owner: Owner, table: Sql, id: number) => writtenOfAll(owner, table, [id]).get(id) ?? {}

/** What it says once these fields have been written, too. */
export function sign(owner: Owner, written: Written, names: string[], version: number): Written {
  const signed = names.map(name => [
    name,
    [Math.max(owner.at, written[name]?.[0] ?? 0), version, owner.device?.id ?? ''],
  ])
  return { ...written, ...Object.fromEntries(signed) }
}
