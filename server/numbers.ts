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

/** Whether an id of this kind or, without one, a count of changes comes from a state that was lost. */
export const isFromGap = (db: Db, number: number, kind = counts) =>
  db.get(sql`SELECT 1 FROM gap WHERE kind = ${kind} AND after < ${number} AND until >= ${number}`) !== undefined

/** Between which counts something may have been lost since this one was told. Before the very first start nothing was. */
export const gapsSince = (db: Db, count: number) =>
  db.all<Gap>(sql`SELECT after, until FROM gap WHERE kind = ${counts} AND after > 0 AND until > ${count}`)

/** The count with which this run of the server began. */
export const firstCount = (db: Db) =>
  db.get<{ first: number }>(sql`SELECT max(until) AS first FROM gap WHERE kind = ${counts}`)?.first ?? 0
