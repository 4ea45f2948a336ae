// Parts of what lies in the trash. They stay in their tables, where nobody finds them: so thousands go, and come back, in
// a moment. When nothing can bring them back any more, they are erased bit by bit.
import { type Db, Sql, sql } from './database'
import { kinds } from './kinds'
import type { Owner } from './owner'

/** So many are erased at once. */
const few = 200

export function prepareHidden(db: Db) {
  db.define(sql`CREATE TABLE IF NOT EXISTS hidden (
    kind TEXT, record INTEGER, entry INTEGER REFERENCES trash ON DELETE SET NULL, PRIMARY KEY (kind, record)
  ) WITHOUT ROWID`)
  db.define(sql`CREATE INDEX IF NOT EXISTS "hidden entry" ON hidden (entry)`)
}

/** Of the rows of a kind, those that aren't hidden. */
export const isShown = (kind: string) => sql`NOT EXISTS (SELECT 1 FROM hidden WHERE kind = ${kind} AND record = id)`

export const hide = (db: Db, entry: number, kind: string, ids: number[]) =>
  db.run(sql`INSERT INTO hidden SELECT ${kind}, value, ${entry} FROM json_each(${JSON.stringify(ids)})`)

export const show = (db: Db, entry: number) => db.run(sql`DELETE FROM hidden WHERE entry = ${entry}`)

/** The kinds of the parts that went with an entry of the trash. */
export const kindsWith = (db: Db, entry: number) =>
  db
    .all<{ kind: string }>(sql`SELECT DISTINCT kind FROM hidden WHERE entry = ${entry}`)
    .flatMap(({ kind }) => kinds.get(kind) ?? [])

/** The entry with which a part of somebody's went. */
export const entryWith = ({ db, id }: Owner, kind: string, record: number) =>
  db.get<{ entry: number }>(sql`SELECT entry FROM hidden JOIN trash ON trash.id = entry
    WHERE kind = ${kind} AND record = ${record} AND owner = ${id}`)?.entry

/** Erases what went with entries that are gone. */
export function* erase(db: Db): Generator<() => void> {
  const next = () => db.get<{ kind: string }>(sql`SELECT kind FROM hidden WHERE entry IS NULL LIMIT 1`)?.kind
  let kind = next()
  while (kind) {
    const its = kind
    kind = undefined // a piece that fails is the last
    yield () => {
      const some = sql`SELECT record FROM hidden WHERE entry IS NULL AND kind = ${its} ORDER BY record LIMIT ${few}`
      db.run(sql`DELETE FROM ${new Sql(`"${its}"`)} WHERE id IN (${some})`)
      db.run(sql`DELETE FROM hidden WHERE kind = ${its} AND record IN (${some})`)
      kind = next()
    }
  }
}
