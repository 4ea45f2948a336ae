// No id and no count is given twice, though the database was put back from a copy: at each start they go on from the
// clock's milliseconds. What lies between was never given by this database. Who names such a number has it from a state
// that was lost.
import type { Gap } from '#core/change'
import { type Db, sql } from './database'

/** Where counts stand among the kinds of records. */
const counts = ''

export function beginNumbers(db: Db, at: number) {
  db.define(sql`CREATE TABLE IF NOT EXISTS gap (
    kind TEXT, after INTEGER, until INTEGER, PRIMARY KEY (kind, until)
  ) WITHOUT ROWID`)
  db.transaction(() => {
    const given = db.all<{ kind: string; last: number }>(sql`
      SELECT ${counts} AS kind, max(version) AS last FROM room
      UNION ALL SELECT master.name, coalesce(seq, 0) FROM sqlite_master AS master
        LEFT JOIN sqlite_sequence ON sqlite_sequence.name = master.name
        WHERE type = 'table' AND sql LIKE '%AUTOINCREMENT%'`)
    for (const { kind, last } of given) {
      const next = Math.max(at, last)
      // where nothing was given since the last start, its gap goes on
      const { changes } = db.run(sql`UPDATE gap SET until = ${next} WHERE kind = ${kind} AND until = ${last}`)
      if (!changes) db.run(sql`INSERT INTO gap VALUES (${kind}, ${last}, ${next})`)
      if (kind === counts) db.run(sql`UPDATE room SET version = ${next} WHERE owner = 0 AND kind = ''`)
      else {
        db.run(sql`DELETE FROM sqlite_sequence WHERE name = ${kind}`)
        db.run(sql`INSERT INTO sqlite_sequence VALUES (${kind}, ${next})`)
      }
    }
  })
}

/** The last count that was given, to whomever. Where many write at once it runs ahead of the clock. */
export const lastCount = (db: Db) =>
  db.get<{ version: number }>(sql`SELECT version FROM room WHERE owner = 0 AND kind = ${counts}`)!.version

/** Whether an id of this kind or, without one, a count of changes comes from a state that was lost. */
export const isFromGap = (db: Db, number: number, kind = counts) =>
  db.get(sql`SELECT 1 FROM gap WHERE kind = ${kind} AND after < ${number} AND until >= ${number}`) !== undefined

/** Where it stands of a kind up to which count all of it was lost. */
const allOf = (kind: string) => `all of ${kind}`

/** Between which counts something may have been lost since this one was told. Before the very first start nothing was. */
export const gapsSince = (db: Db, count: number, kind: string) =>
  db.all<Gap>(sql`SELECT after, until FROM gap
    WHERE (kind = ${counts} AND after > 0 OR kind = ${allOf(kind)}) AND until > ${count}`)

/** Whether a record of this kind, as it was told with such a version, comes from a state that was lost. */
export const isFromLost = (db: Db, version: number, kind: string) =>
  isFromGap(db, version) || isFromGap(db, version, allOf(kind))

/** All that there was of a kind can't be read any more: devices may give it back, under its ids. */
export function loseAll(db: Db, kind: string) {
  db.run(sql`UPDATE room SET version = version + 1 WHERE owner = 0 AND kind = ''`)
  db.run(sql`INSERT OR REPLACE INTO gap SELECT ${allOf(kind)}, 0, version FROM room WHERE owner = 0 AND kind = ''`)
  db.run(sql`INSERT OR REPLACE INTO gap SELECT name, 0, seq FROM sqlite_sequence WHERE name = ${kind}`)
}
/** Up to which count that was. */
export const lostUntil = (db: Db, kind: string) =>
  db.get<{ until: number }>(sql`SELECT max(until) AS until FROM gap WHERE kind = ${allOf(kind)}`)?.until ?? 0

/** The count with which this run of the server began. */
export const firstCount = (db: Db) =>
  db.get<{ first: number }>(sql`SELECT max(until) AS first FROM gap WHERE kind = ${counts}`)?.first ?? 0
