// `npm run new-key`: the key to what is encrypted is lost for good. What it locked is put aside, should it be found, and the
// next start makes another one. Phones give back what they hold of the records.
import { readFileSync } from 'node:fs'
import type { Fields } from '#core/value'
import { type Db, sql } from './database'
import { text } from './fields'
import { openBeside, openFolder } from './folder'
import { kinds } from './kinds'
import { giveBack } from './lost'
import { loseAll, lostUntil } from './numbers'
import { ownerOf } from './owner'
import { records } from './records'
import { quoted } from './rows'
import { usual } from './settings'
import { Trouble } from './troubles'
import { keyFrom, open, proofOf } from './vault'

/** Rows as their tables held them, and by what the key is known that opens them. They go with their owner. */
const locked = records(
  'locked',
  { kind: text(50), row: text(Infinity), proof: text(64) },
  { isNote: true, most: Infinity },
)

function putAside(db: Db) {
  const proof = db.vault.proof.toString('hex')
  for (const { kind, encrypted } of kinds.values()) {
    if (!encrypted) continue
    for (const { owner, ...row } of db.all<Fields>(sql`SELECT * FROM ${quoted(kind)}`))
      locked.create(ownerOf(Number(owner), db, db.clock()), { kind, row: JSON.stringify(row), proof })
    db.run(sql`DELETE FROM ${quoted(kind)}`)
    loseAll(db, kind)
  }
  // nobody can bring back what was deleted, and an answer is for who asks again
  db.run(sql`DELETE FROM trash WHERE json_extract(rows, '$[0].row.sealed') IS NOT NULL`)
  db.run(sql`DELETE FROM answer WHERE sealed <> ''`)
  db.run(sql`DELETE FROM vault`)
  return [
    '旧密钥锁住的记录已另外保存。请启动服务器：它会用新的密钥，手机会交还存有的记录。',
    '过几天再运行 npm run new-key，会列出还缺哪些。',
  ]
}

/** Whether a phone has given a record back: it may have been deleted since. */
const isGivenBack = (db: Db, kind: string) => sql`EXISTS (SELECT 1 FROM change WHERE change.owner = locked.owner
  AND change.kind = locked.kind AND record = json_extract(row, '$.id') AND version > ${lostUntil(db, kind)})`

function contentOf(path: string) {
  try {
    return readFileSync(path, 'utf8').trim()
  } catch {
    throw new Trouble(`读不到文件 ${path}：请检查它的位置和权限。`)
  }
}

/** It comes back as if a phone had held it: what was written since stands. */
function bringBack(db: Db, path: string) {
  const key = keyFrom(contentOf(path))
  let count = 0
  for (const kind of kinds.values()) {
    const found = db.all<{ id: number; owner: number; row: string; isGivenBack: number }>(
      sql`SELECT id, owner, row, ${isGivenBack(db, kind.kind)} AS isGivenBack FROM locked
        WHERE kind = ${kind.kind} AND proof = ${proofOf(key).toString('hex')}`,
    )
    for (const { id, owner, row, isGivenBack } of found) {
      const user = ownerOf(owner, db, db.clock())
      const record = { ...kind.openedBy(sealed => open(key, sealed), JSON.parse(row)) }
      const isDeleted = isGivenBack && !kind.find(user, sql`id = ${record.id}`).length
      if (!kind.isOffline) kind.insert(user, record)
      else if (!isDeleted) giveBack(user, kind, record)
      locked.removeForGood(user, id)
    }
    count += found.length
  }
  return [count ? `已取回 ${count} 条记录。` : '这把密钥没有锁住任何记录。']
}

/** What no phone has given back. What was, and was deleted since, isn't missing. */
function missing(db: Db) {
  const lines = [...kinds.values()].flatMap(({ kind, encrypted, isOffline }) => {
    if (!encrypted || !isOffline) return []
    const { count, people } = db.get<{ count: number; people: number }>(
      sql`SELECT count(*) AS count, count(DISTINCT owner) AS people FROM locked
        WHERE kind = ${kind} AND NOT ${isGivenBack(db, kind)}`,
    )!
    return count ? [`还缺 ${people} 个人的 ${count} 条${encrypted}：没有手机交还过。`] : []
  })
  return lines.length ? lines : ['密钥没有问题，也没有缺少的记录。']
}

/** Answers lines to be printed. `path` is a file with the key that was lost, and found. */
export function renewKey(dataDir: string, recordKey = '', path = ''): string[] {
  const beside = openBeside(dataDir, recordKey)
  try {
    if (beside.vault.hasKey && !path) return missing(beside)
  } finally {
    beside.close()
  }
  const { db, close } = openFolder({ ...usual, dataDir, recordKey })
  try {
    kinds.forEach(kind => kind.prepare(db))
    return db.transaction(() => (path ? bringBack(db, path) : putAside(db)))
  } finally {
    close()
  }
}
