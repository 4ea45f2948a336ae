// The table of a kind of records: made at the first start, and brought to today's form at every later one.
import { withOwnIds } from '#core/merge'
import { listOf, parseJson } from '#core/value'
import { type Db, Sql, sql } from './database'
import { type Counted, tallying } from './figures'
import { prepareHidden } from './hidden'
import type { Audience } from './kinds'
import { countAgain, counting, prepareRoom } from './room'

interface Form {
  /** Columns with their types. */
  columns: Record<string, string>
  index: string[]
  unique: string[]
  /** Fields by which records are found whoever owns them: what they speak of, whether everybody sees them. */
  lookedUp: string[]
  steps: ((db: Db) => void)[]
  /** Devices ask which of its records have changed. */
  isNoted: boolean
  takesRoom: boolean
  hears: Audience['hears'] | undefined
  counted: Counted | undefined
}

export function prepareTable(db: Db, kind: string, form: Form) {
  const { columns, index, unique, lookedUp, steps, isNoted, takesRoom, hears, counted } = form
  db.define(sql`CREATE TABLE IF NOT EXISTS form (kind TEXT PRIMARY KEY, steps INTEGER NOT NULL)`)
  prepareRoom(db)
  prepareHidden(db)
  const table = `"${kind}"`
  const known = db.all<{ name: string }>(sql`SELECT name FROM pragma_table_info(${kind})`).map(({ name }) => name)
  const isNew = !known.length
  const reach = (step: number) => db.run(sql`INSERT OR REPLACE INTO form VALUES (${kind}, ${step})`)

  db.transaction(() => {
    if (isNew) {
      db.define(new Sql(`CREATE TABLE ${table} (id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER)`))
      reach(steps.length)
    }
    for (const [name, type] of Object.entries(columns))
      if (!known.includes(name)) db.define(new Sql(`ALTER TABLE ${table} ADD COLUMN "${name}" ${type}`))
  })

  const done = db.get<{ steps: number }>(sql`SELECT steps FROM form WHERE kind = ${kind}`)?.steps ?? 0
  for (const [i, step] of steps.entries())
    if (i >= done)
      db.transaction(() => {
        step(db)
        reach(i + 1)
      })

  const indexes = ['', ...index, ...unique].map(name => {
    const isUnique = unique.includes(name) ? 'UNIQUE ' : ''
    const on = name ? `owner, "${name}"` : 'owner'
    return [`${kind} ${name}`, `CREATE ${isUnique}INDEX "${kind} ${name}" ON ${table} (${on})`]
  })
  const said = lookedUp.map(name => {
    const called = `${kind} about ${name}`
    return [called, `CREATE INDEX "${called}" ON ${table} ("${name}")`]
  })
  const { triggers, size } = counting(kind, takesRoom ? Object.keys(columns) : [], isNoted, hears)
  const tally = counted && tallying(db, kind, counted)
  db.transaction(() => {
    adjust(db, kind, 'index', Object.fromEntries([...indexes, ...said]))
    if (!adjust(db, kind, 'trigger', { ...triggers, ...tally?.triggers })) return
    countAgain(db, kind, size)
    tally?.countAgain()
  })
}

/** A step for lists that were kept before their things had ids. */
export const giveOwnIds = (kind: string, field: string) => (db: Db) => {
  const [table, column] = [new Sql(`"${kind}"`), new Sql(`"${field}"`)]
  const ids = db.all<{ id: number }>(sql`SELECT id FROM ${table} WHERE ${column} LIKE '[{%'`)
  for (const { id } of ids) {
    const { list } = db.get<{ list: string }>(sql`SELECT ${column} AS list FROM ${table} WHERE id = ${id}`)!
    const things = JSON.stringify(withOwnIds(listOf(parseJson(list))))
    db.run(sql`UPDATE ${table} SET ${column} = ${things} WHERE id = ${id}`)
  }
}

/** Drops what isn't declared any more, or differently, and makes what is missing; answers whether it made anything. */
function adjust(db: Db, kind: string, type: 'index' | 'trigger', wanted: Record<string, string>) {
  const there = db.all<{ name: string; sql: string }>(
    sql`SELECT name, sql FROM sqlite_master WHERE type = ${type} AND tbl_name = ${kind} AND sql IS NOT NULL`,
  )
  const kept = new Set<string>()
  for (const { name, sql } of there)
    if (wanted[name] === sql) kept.add(name)
    else db.define(new Sql(`DROP ${type} "${name}"`))
  const missing = Object.keys(wanted).filter(name => !kept.has(name))
  for (const name of missing) db.define(new Sql(wanted[name]!))
  return missing.length > 0
}
