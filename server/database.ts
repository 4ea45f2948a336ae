import { closeSync, fdatasync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import Database from 'better-sqlite3'
import { Vault } from './vault'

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

const toDisk = promisify(fdatasync)

/** The one SQLite file. Every statement is prepared once. */
export class Db {
  private readonly base: Database.Database
  private readonly statements = new Map<string, Database.Statement<unknown[]>>()
  /** How many rows were written since the start. */
  rowsWritten = 0
  /** The file that holds what was written last; a database in memory has none. */
  private readonly log: number | undefined
  private isSaved = true
  private saving: Promise<void> = Promise.resolve()
  private nextSaving: Promise<void> | undefined

  readonly vault: Vault

  constructor(
    readonly dataDir: string,
    recordKey = '',
    /** How many megabytes of records each user has room for. */
    readonly recordRoom = Infinity,
  ) {
    const isMemory = dataDir === ':memory:'
    if (!isMemory) mkdirSync(dataDir, { recursive: true, mode: 0o700 })
    const path = isMemory ? dataDir : join(dataDir, 'tallora.db')
    this.base = new Database(path)
    this.base.pragma('journal_mode = WAL')
    this.base.pragma('synchronous = NORMAL') // the rest is done by `saved`
    if (this.base.pragma('quick_check(1)', { simple: true }) !== 'ok')
      throw new Database.SqliteError('The database is damaged', 'SQLITE_CORRUPT')
    this.vault = new Vault(this.base, dataDir, recordKey)
    if (!isMemory) this.log = openSync(`${path}-wal`, 'r')
  }

  /**
   * Resolves when all that was written until now outlives a power cut. Others are answered meanwhile, and many who wait
   * need the disk once. After a failure nobody knows what it holds: from then on everything is refused.
   */
  saved(): Promise<void> {
    const { log } = this
    if (this.isSaved || log === undefined) return this.saving
    // the one on its way may have begun before the last write
    this.nextSaving ??= this.saving.then(() => {
      this.nextSaving = undefined
      this.isSaved = true
      return (this.saving = toDisk(log))
    })
    return this.nextSaving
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
    const done = this.prepare(query).run(...query.values)
    this.rowsWritten += done.changes
    if (done.changes) this.isSaved = false
    return done
  }

  /** For what is said once: tables and indexes. */
  define({ text }: Sql) {
    this.base.exec(text)
  }

  /** All of it or nothing. */
  transaction<T>(work: () => T): T {
    return this.base.transaction(work).immediate()
  }

  get isOpen() {
    return this.base.open
  }

  close() {
    this.base.close()
    if (this.log !== undefined) closeSync(this.log)
  }
}
