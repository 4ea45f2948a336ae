// How much each user keeps of each kind, and how often that has changed. The database counts by itself, whoever writes.
import { type Db, Sql, sql } from './database'
import type { Owner } from './owner'
import { refuse } from './refusal'

/** What a record takes beside its values: its indexes, its marks for the sync. */
const overhead = 500

export function prepareRoom(db: Db) {
  db.define(sql`CREATE TABLE IF NOT EXISTS room (
    owner INTEGER, kind TEXT, bytes INTEGER NOT NULL, version INTEGER NOT NULL, PRIMARY KEY (owner, kind)
  ) WITHOUT ROWID`)
}

/** What counts the records of a table: triggers by name. */
export function counting(kind: string, columns: string[]) {
  const size = (row: string) => `${overhead} + octet_length(concat(${columns.map(name => `${row}."${name}"`).join()}))`
  const trigger = (event: string, row: string, bytes: string) => [
    `${kind} ${event}`,
    `CREATE TRIGGER "${kind} ${event}" AFTER ${event} ON "${kind}" WHEN ${row}.owner <> 0 BEGIN
      INSERT INTO room VALUES (${row}.owner, '${kind}', ${bytes}, 1)
      ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes, version = version + 1; END`,
  ]
  const triggers = [
    trigger('INSERT', 'NEW', size('NEW')),
    trigger('UPDATE', 'NEW', `${size('NEW')} - (${size('OLD')})`),
    trigger('DELETE', 'OLD', `-(${size('OLD')})`),
  ]
  return { triggers: Object.fromEntries(triggers) as Record<string, string>, size: new Sql(size(`"${kind}"`)) }
}

/** Counts all records of a kind anew. */
export function countAgain(db: Db, kind: string, size: Sql) {
  db.run(sql`DELETE FROM room WHERE kind = ${kind}`)
  db.run(sql`INSERT INTO room SELECT owner, ${kind}, sum(${size}), 1 FROM ${new Sql(`"${kind}"`)}
    WHERE owner <> 0 GROUP BY owner`)
}

const bytesOf = ({ db, id }: Owner) =>
  db.get<{ bytes: number }>(sql`SELECT total(bytes) AS bytes FROM room WHERE owner = ${id}`)!.bytes

/** Runs what may fill a user's room, up to so many megabytes. What leaves him less than he had is always fine. */
export function withinRoom<T>(owner: Owner, megabytes: number, write: () => T): T {
  const before = bytesOf(owner)
  const result = write()
  const after = bytesOf(owner)
  if (after > before && after > megabytes * 1024 ** 2)
    refuse(`你的记录已占满 ${megabytes} MB，请先删除一些，并清空回收站`)
  return result
}

/** Rises with each write to one of these kinds. */
export const versionOf = ({ db, id }: Owner, kinds: readonly string[]) =>
  db.get<{ version: number }>(
    sql`SELECT total(version) AS version FROM room WHERE owner = ${id} AND kind IN ${[...kinds]}`,
  )!.version

/** For someone who leaves. */
export const forgetRoom = ({ db, id }: Owner) => db.run(sql`DELETE FROM room WHERE owner = ${id}`)
