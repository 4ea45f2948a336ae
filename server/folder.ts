// The folder in which a server keeps everything: one server has it at a time, and nothing that it needs may be missing.
import {
  accessSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  statSync,
} from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { Db, databaseOf, heads, logOf } from './database'
import type { Settings } from './settings'
import { codeOf, Trouble } from './troubles'
import { giveToServer } from './vault'

/** The nightly copy of the database. */
export const copyOf = (dataDir: string) => join(dataDir, 'tallora.copy.db')
/** Who has closed his account, an id a line: where the copy is put back, they leave again. */
export const leaversOf = (dataDir: string) => join(dataDir, 'deleted.txt')
export function leaversIn(dataDir: string): number[] {
  const path = leaversOf(dataDir)
  return existsSync(path) ? readFileSync(path, 'utf8').trim().split('\n').map(Number) : []
}

/**
 * For what only one program may do at a time: waits for another one as long as `patience` says, in milliseconds. Gives back
 * how to leave. A program that is killed leaves, too.
 */
export function enter(path: string, taken: string, patience = 0) {
  const lock = new Database(path, { timeout: patience })
  giveToServer(path)
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
  } catch (error) {
    lock.close()
    if (!codeOf(error).startsWith('SQLITE_BUSY')) throw error
    throw new Trouble(taken)
  }
  return () => void lock.close()
}
const moveIn = (dataDir: string) =>
  enter(
    join(dataDir, 'tallora.lock'),
    `数据文件夹 ${dataDir} 正被另一个澄序记服务器使用：请先关掉它，或用 DATA_DIR 指定另一个文件夹。`,
  )

function headOf(path: string) {
  const file = openSync(path, 'r')
  const bytes = Buffer.alloc(4)
  readSync(file, bytes, 0, 4, 60) // where SQLite keeps its user_version
  closeSync(file)
  return bytes.readInt32BE()
}

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0
/** On a full disk a copy is put back with nothing in it. */
const isThere = (path: string) => sizeOf(path) > 0
/** Former versions made some without a table: they are a page long. */
const isBlankCopy = (path: string) => sizeOf(path) <= 4096 && headOf(path) === heads.copy

function checkDatabase(dataDir: string) {
  const path = databaseOf(dataDir)
  const log = logOf(dataDir)
  if (!isThere(path)) {
    const left = ['records.key', 'uploads', 'tallora.copy.db', 'tallora.db-wal'].filter(name =>
      existsSync(join(dataDir, name)),
    )
    if (left.length)
      throw new Trouble(
        `数据文件夹 ${dataDir} 里有 ${left.join('、')}，却没有数据库 tallora.db，或它是空的：请放回它，或按 README 用副本恢复；要重新开始，请换一个空文件夹。`,
      )
  } else if (isBlankCopy(path))
    throw new Trouble(`数据库 ${path} 是一份空的副本，里面没有任何人：请放回原来的数据库，或换一份副本。`)
  else if (headOf(path) === heads.copy) {
    // a copy was put back: the log beside it is the former database's, and would spoil it
    for (const file of [log, `${path}-shm`]) rmSync(file, { force: true })
  } else if (headOf(path) === heads.lacksLog && !existsSync(log))
    throw new Trouble(
      `数据库 ${path} 缺少日志 tallora.db-wal，最近的记录都在里面：请放回它，或按 README 用副本恢复；实在找不到，可新建一个空的 tallora.db-wal，只丢失这些记录。`,
    )
}

/** For a program that works beside the server. */
export function openBeside(dataDir: string, recordKey = '') {
  try {
    accessSync(dataDir, constants.R_OK | constants.W_OK)
  } catch (error) {
    if (codeOf(error) !== 'ENOENT')
      throw new Trouble(`没有权限读写数据文件夹 ${dataDir}：请换成运行服务器的用户，或检查 DATA_DIR。`)
  }
  checkDatabase(dataDir)
  if (!isThere(databaseOf(dataDir))) throw new Trouble(`${dataDir} 里还没有数据：请先启动一次服务器，或检查 DATA_DIR。`)
  return new Db(dataDir, recordKey)
}

/** The database of a server, and how to leave it. */
export function openFolder({ dataDir, recordKey, recordRoom }: Settings) {
  const isMemory = dataDir === ':memory:'
  if (!isMemory) mkdirSync(dataDir, { recursive: true, mode: 0o700 })
  const moveOut = isMemory ? () => {} : moveIn(dataDir)
  try {
    if (!isMemory) checkDatabase(dataDir)
    const db = new Db(dataDir, recordKey, recordRoom)
    return {
      db,
      close() {
        db.close()
        moveOut()
      },
    }
  } catch (error) {
    moveOut()
    throw error
  }
}
