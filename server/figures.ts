// How many records name another one, and what their values come to: the votes for a wish, the pages of a space. They are
// counted whenever one is written, by whomever, and so cost those nothing who read.
import { type Db, Sql, sql } from './database'
import type { Owner } from './owner'

export interface Counted {
  /** The field that names the other one. */
  by: string
  /** Whose values are added up. */
  sums?: string[]
}

/** Adds rows of a kind to what is counted, or takes them off. `row` is how the statement calls them. */
function count(kind: string, { by, sums = [] }: Counted, how: '+' | '-', row: string, from: string, where: string) {
  const amounts = ['count(*)', ...sums.map(name => `total(${row}."${name}")`)]
  const add = (amount: string, i: number) => `
    INSERT INTO figure SELECT '${kind}', ${row}."${by}", '${i ? sums[i - 1] : ''}', ${how}${amount}
    FROM ${from} WHERE ${row}."${by}" IS NOT NULL AND ${where} GROUP BY 2
    ON CONFLICT DO UPDATE SET amount = amount + excluded.amount;`
  return amounts.map(add).join('')
}

/** The triggers that count a kind, by name, and how to count all of it anew. */
export function tallying(db: Db, kind: string, counted: Counted) {
  db.define(sql`CREATE TABLE IF NOT EXISTS figure (
    kind TEXT, record INTEGER, name TEXT, amount REAL NOT NULL, PRIMARY KEY (kind, record, name)
  ) WITHOUT ROWID`)
  // parts of what lies in the trash are taken off when they go there
  const isShown = (row: string) => `NOT EXISTS (SELECT 1 FROM hidden WHERE kind = '${kind}' AND record = ${row}.id)`
  const one = (how: '+' | '-', row: string) => count(kind, counted, how, row, '(SELECT 0)', isShown(row))
  const isNew = [counted.by, ...(counted.sums ?? [])].map(name => `OLD."${name}" IS NOT NEW."${name}"`).join(' OR ')
  const trigger = (event: string, work: string, when = 'TRUE') => [
    `${kind} ${event} counted`,
    `CREATE TRIGGER "${kind} ${event} counted" AFTER ${event} ON "${kind}" WHEN ${when} BEGIN ${work} END`,
  ]
  return {
    triggers: Object.fromEntries([
      trigger('INSERT', one('+', 'NEW')),
      trigger('UPDATE', one('-', 'OLD') + one('+', 'NEW'), isNew),
      trigger('DELETE', one('-', 'OLD')),
    ]) as Record<string, string>,
    countAgain() {
      db.run(sql`DELETE FROM figure WHERE kind = ${kind}`)
      db.define(new Sql(count(kind, counted, '+', `"${kind}"`, `"${kind}"`, isShown(`"${kind}"`))))
    },
  }
}

/** Parts go with an entry of the trash, or come back with it. */
export function countParts(db: Db, kind: string, counted: Counted, entry: number, isGone: boolean) {
  const those = `id IN (SELECT record FROM hidden WHERE entry = ${Number(entry)} AND kind = '${kind}')`
  db.define(new Sql(count(kind, counted, isGone ? '-' : '+', `"${kind}"`, `"${kind}"`, those)))
}

/** How many name a record or, with the name of a field, what that comes to. */
export const figureOf = ({ db }: Owner, kind: string, record: number, name = '') =>
  db.get<{ amount: number }>(
    sql`SELECT amount FROM figure WHERE kind = ${kind} AND record = ${record} AND name = ${name}`,
  )?.amount ?? 0
