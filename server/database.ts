import { closeSync, fdatasync, mkdirSync, openSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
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

export const databaseOf = (dataDir: string) => join(dataDir, 'tallora.db')
export const logOf = (dataDir: string) => `${databaseOf(dataDir)}-wal`

/** What the file's own head says: all is in it; the newest is only in the log beside it; it is a copy, and has no log. */
export const heads = { whole: 0, lacksLog: 1, copy: 2 }

const toDisk = promisify(fdatasync)
/** So many pages of log are brought into the file together. */
const longestLog = 1000
/** In pages: so much is written anew while people wait. */
const smallDatabase = 2000
const filesIn = (dataDir: string) =>
  [databaseOf(dataDir), logOf(dataDir)].map(path => statSync(path, { throwIfNoEntry: false })?.ino).join()

/** The one SQLite file. Every statement is prepared once. */
export class Db {
  private readonly base: Database.Database
  private readonly statements = new Map<string, Database.Statement<unknown[]>>()
  /** How many rows were written since the start. */
  rowsWritten = 0
  /** Hears every text that is written, while somebody has to know them all. */
  hears: ((text: string) => void) | undefined
  /** The file that holds what was written last; a database in memory has none. */
  private readonly log: number | undefined
  private isSaved = true
  private saving: Promise<void> = Promise.resolve()
  private nextSaving: Promise<void> | undefined
  /** Which files are written to: someone may put others in their place. */
  private readonly files: string = ''
  private readonly afterwards: (() => unknown)[] = []
  private readonly underway = new Set<unknown>()

  readonly vault: Vault
  /** SQL reads it with `clock()`. */
  clock: () => number = Date.now

  constructor(
    readonly dataDir: string,
    recordKey = '',
    /** How many megabytes of records each user has room for. */
    readonly recordRoom = Infinity,
    /** It stands beside the server's own, which has looked after all that is below. */
    isReader = false,
  ) {
    const isMemory = dataDir === ':memory:'
    if (isReader) {
      this.base = new Database(databaseOf(dataDir), { readonly: true })
      this.vault = new Vault(this.base, dataDir, recordKey)
      return
    }
    if (!isMemory) mkdirSync(dataDir, { recursive: true, mode: 0o700 })
    this.base = new Database(isMemory ? dataDir : databaseOf(dataDir))
    this.base.pragma('journal_mode = WAL')
    this.base.pragma('synchronous = NORMAL') // the rest is done by `saved`
    this.base.pragma('secure_delete = ON') // or what was deleted could still be read in the file
    if (this.base.pragma('quick_check(1)', { simple: true }) !== 'ok')
      throw new Database.SqliteError('The database is damaged', 'SQLITE_CORRUPT')
    this.vault = new Vault(this.base, dataDir, recordKey)
    this.base.function('clock', { deterministic: false }, () => this.clock())
    if (isMemory) return
    this.log = openSync(logOf(dataDir), 'r')
    this.files = filesIn(dataDir)
  }

  /** For a server, where people wait: `whenFree` does so for them, without holding up the others. */
  serve() {
    this.base.pragma('busy_timeout = 0')
    this.base.pragma('wal_autocheckpoint = 0')
    this.bringIn()
  }

  /**
   * Resolves when all that was written until now outlives a power cut. Others are answered meanwhile, and many who wait
   * need the disk once. After a failure nobody knows what it holds: from then on nothing more is taken.
   */
  saved(): Promise<void> {
    const { log } = this
    if (this.isSaved || log === undefined) return this.saving
    // the one on its way may have begun before the last write
    this.nextSaving ??= this.saving.then(() => {
      this.nextSaving = undefined
      this.isSaved = true
      return (this.saving = this.save(log))
    })
    return this.nextSaving
  }

  private async save(log: number) {
    const pages = this.get<{ log: number; checkpointed: number }>(sql`PRAGMA wal_checkpoint(NOOP)`)!
    if (pages.log - pages.checkpointed > longestLog) this.bringIn()
    if (filesIn(this.dataDir) !== this.files)
      throw new Database.SqliteError('The database was replaced', 'SQLITE_READONLY_DBMOVED')
    await toDisk(log)
  }

  /**
   * Brings the log into the file, whose head then says that it lacks what is still to come. The log's next entry takes that
   * back: whoever brings in all of it, a program that looks into the database say, leaves a file that is whole.
   */
  private bringIn(how = 'PASSIVE') {
    this.mark(heads.lacksLog)
    let isBusy = false
    try {
      isBusy = this.base.pragma(`wal_checkpoint(${how})`, { simple: true }) === 1
    } catch {} // a full disk, say: what is in the log is safe there
    this.mark(heads.whole)
    return !isBusy
  }
  /** Whoever reads at this moment, a survey say, still needs the log: it is emptied when he is done. */
  private emptyLog() {
    if (this.isOpen && !this.bringIn('TRUNCATE')) setTimeout(() => this.emptyLog(), 1000).unref()
  }
  private mark(head: number) {
    try {
      this.base.pragma(`user_version = ${head}`)
      return true
    } catch {
      return false
    }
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
    if (this.hears) for (const value of query.values) if (typeof value === 'string') this.hears(value)
    this.rowsWritten += done.changes
    if (done.changes) this.isSaved = false
    return done
  }

  /** For what is said once: tables and indexes. */
  define({ text }: Sql) {
    this.base.exec(text)
  }

  /** All of it or nothing. Whoever only reads needs nobody's leave. */
  transaction<T>(work: () => T, isReading = false): T {
    const { length } = this.afterwards
    const whole = this.base.transaction(work)
    let result: T
    try {
      result = isReading ? whole.deferred() : whole.immediate()
    } catch (error) {
      this.afterwards.length = length
      throw error
    }
    if (!this.base.inTransaction) for (const last of this.afterwards.splice(0)) this.awaitAtEnd(last())
    return result
  }

  /** As they all stand at one moment. What tries to write fails. */
  onlyReading<T>(work: () => T): T {
    this.base.pragma('query_only = ON')
    try {
      return this.transaction(work, true)
    } finally {
      this.base.pragma('query_only = OFF')
    }
  }

  /** Does what can't be undone when the transaction is through, and not at all if it fails. */
  after(work: () => unknown) {
    this.afterwards.push(work)
  }
  private awaitAtEnd(work: unknown) {
    if (!(work instanceof Promise)) return
    this.underway.add(work)
    void work.finally(() => this.underway.delete(work))
  }
  /** What was begun is noted before the database closes, or it would be done again: within three seconds. */
  allNoted = () => Promise.race([Promise.allSettled(this.underway), pause(3000, undefined, { ref: false })])

  /**
   * Leaves nothing in the files of what was deleted. Traces stay where SQLite had moved rows, so the database is written
   * anew: a small one at once, a large one in the night.
   */
  wipe(isNight = false) {
    if (isNight) this.base.pragma('temp_store = FILE')
    const isSmall = Number(this.base.pragma('page_count', { simple: true })) < smallDatabase
    if (isNight || isSmall) this.base.exec('VACUUM')
    this.emptyLog()
  }

  /** All that is in the database at this moment, as a file of its own. */
  copyTo(path: string) {
    this.run(sql`VACUUM INTO ${path}`)
    const copy = new Database(path, { fileMustExist: true })
    copy.pragma(`user_version = ${heads.copy}`)
    copy.close()
  }

  get isOpen() {
    return this.base.open
  }

  /** Closing takes the log away. On a full disk the file may still say that it lacks it: then both stay as they are. */
  close() {
    const isWhole = this.base.pragma('user_version', { simple: true }) === heads.whole || this.mark(heads.whole)
    if (isWhole) this.base.close()
    if (this.log !== undefined) closeSync(this.log)
  }
}

/** Another program may write beside the server, for seconds where it puts all in order: whoever writes waits for it. */
export async function whenFree<T>(work: () => Promise<T>, patience = 10_000): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (patience <= 0 || !(error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY'))) throw error
    await pause(100)
    return whenFree(work, patience - 100)
  }
}
