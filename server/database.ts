import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

/** A piece of SQL with the values that are bound to it. */
export class Sql {
  constructor(
    readonly text: string,
    readonly values: readonly unknown[] = [],
  ) {}
}

/**
 * sql`dueDate < ${today} AND id IN ${ids}`: what stands in braces is always bound, never part of the text, but for
 * other pieces of SQL.
 */
export function sql(texts: TemplateStringsArray, ...values: unknown[]): Sql {
  const bound: unknown[] = []
  const write = (value: unknown) => {
    if (value instanceof Sql) {
      bound.push(...value.values)
      return value.text
    }
    bound.push(Array.isArray(value) ? JSON.stringify(value) : typeof value === 'boolean' ? Number(value) : value)
    return Array.isArray(value) ? '(SELECT value FROM json_each(?))' : '?'
  }
  return new Sql(
    texts.reduce((text, next, i) => text + write(values[i - 1]) + next),
    bound,
  )
}

/** The one SQLite file. Every statement is prepared once. */
export class Db {
  private readonly base: Database.Database
  private readonly statements = new Map<string, Database.Statement<unknown[]>>()

  constructor(dataDir: string) {
    if (dataDir !== ':memory:') mkdirSync(dataDir, { recursive: true, mode: 0o700 })
    this.base = new Database(dataDir === ':memory:' ? dataDir : join(dataDir, 'tallora.db'))
    this.base.pragma('journal_mode = WAL')
  }

  private prepare({ text }: Sql) {
    let statement = this.statements.get(text)
    if (!statement) this.statements.set(text, (statement = this.base.prepare(text)))
    return statement
  }

  all<T>(query: Sql) {
    return this.prepare(query).all(...query.values) as T[]
  }

  get<T>(query: Sql) {
    return this.prepare(query).get(...query.values) as T | undefined
  }

  run(query: Sql) {
    return this.prepare(query).run(...query.values)
  }

  /** For what is said once: tables and indexes. */
  define({ text }: Sql) {
    this.base.exec(text)
  }

  /** All of it or nothing. */
  transaction<T>(work: () => T): T {
    return this.base.transaction(work).immediate()
  }

  close() {
    this.base.close()
  }
}
