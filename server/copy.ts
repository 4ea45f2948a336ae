// The whole database once more, beside it: made each night by a process of its own, so that nobody waits for it.
import {
  closeSync,
  existsSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  statfsSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { localTime } from '#core/zone'
import { databaseOf } from './database'
import { copyOf, enter, leaversOf, openBeside } from './folder'
import { Trouble } from './troubles'

const timeOf = (path: string) => (existsSync(path) ? statSync(path).mtimeMs : 0)

/** A night begins at three in the morning. */
const nightOf = (at: number) => localTime(at - 3 * 3_600_000, 'Asia/Shanghai').slice(0, 10)
/** Whether a night has begun since the copy was made, and since `last`: either may lie ahead where the clock was put back. */
export const isCopyDue = (dataDir: string, at: number, last = 0) =>
  nightOf(Math.max(last, timeOf(copyOf(dataDir)))) !== nightOf(at)

/** The nightly one and an operator's own may meet: the second waits, since he wants what there is now. */
export function makeCopy(dataDir: string, recordKey = '', patience = 3_600_000) {
  const leave = enter(`${copyOf(dataDir)}.lock`, `${dataDir} 的另一份副本还在制作：请稍后再试。`, patience)
  try {
    writeCopy(dataDir, recordKey)
  } finally {
    leave()
  }
}

function writeCopy(dataDir: string, recordKey: string) {
  const started = new Date()
  const copy = copyOf(dataDir)
  const fresh = `${copy}.new`
  rmSync(fresh, { force: true })
  const db = openBeside(dataDir, recordKey) // a damaged one goes no further, and the last copy stays
  try {
    const { bavail, bsize } = statfsSync(dataDir)
    if (bavail * bsize < 3 * statSync(databaseOf(dataDir)).size)
      throw new Trouble(`${dataDir} 所在的磁盘空间不够，没有制作数据库的副本：请腾出空间。`)
    if (timeOf(leaversOf(dataDir)) > timeOf(copy)) db.wipe(true)
    db.copyTo(fresh)
  } finally {
    db.close()
  }
  const file = openSync(fresh, 'r+')
  fsyncSync(file)
  closeSync(file)
  utimesSync(fresh, started, started)
  renameSync(fresh, copy)
}
