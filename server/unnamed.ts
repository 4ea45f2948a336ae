// Files that no record names any more: they wait a while for one that does, and then their room is free again.
import { type Db, Sql, sql } from './database'
import { dropUploads } from './files'
import { kinds } from './kinds'
import type { Owner } from './owner'
import { trashDays } from './records'
import { quoted } from './rows'
import { moment } from './turns'

const day = 86_400_000
/** As long as people's devices keep earlier versions, too. */
const patience = trashDays * day
/** Rows that are looked at in one piece, at first and at most: some hold a word, others hundreds of kilobytes. */
const [few, many] = [10, 200]

const namesIn = (text: string): string[] => text.match(/\/infra\/file\/\w{32}/g) ?? []
const nextLook = new WeakMap<Db, number>()

/** Once a day: all that records say is read for names of files, and what is written meanwhile is heard. */
export function* dropUnnamed({ db, at }: Owner): Generator<() => void> {
  if (at < (nextLook.get(db) ?? 0)) return
  nextLook.set(db, at + day)
  const named = new Set<string>()
  const hear = (text: string) => namesIn(text).forEach(name => named.add(name))
  db.hears = hear
  try {
    // what can't be read may name any of them
    for (const { kind, isNote } of kinds.values())
      if (!isNote && !(yield* inPieces((after, some) => read(db, kind, after, some, hear)))) return
    yield* inPieces((after, some) => judge(db, at, after, some, named))
  } finally {
    db.hears = undefined
  }
}

/** `look` goes on after an id for so many rows, and answers where it got to. Answers whether it got to the end. */
function* inPieces(look: (after: number, some: number) => number): Generator<() => void, boolean> {
  let some = few
  for (let last = 0; last < Infinity; ) {
    const before = last
    yield () => {
      const start = performance.now()
      last = look(before, some)
      some = performance.now() - start > moment ? Math.ceil(some / 2) : Math.min(some * 2, many)
    }
    if (last === before) return false
  }
  return true
}
const lastOf = (rows: { id: number }[], some: number) => (rows.length < some ? Infinity : rows.at(-1)!.id)

function read(db: Db, kind: string, after: number, some: number, hear: (text: string) => void) {
  const columns = db.all<{ name: string }>(sql`SELECT name FROM pragma_table_info(${kind})`)
  const text = new Sql(`concat(${columns.map(({ name }) => `"${name}"`).join()})`)
  const rows = db.all<{ id: number; text: string | null }>(
    sql`SELECT id, iif(instr(${text}, '/infra/file/'), ${text}, NULL) AS text FROM ${quoted(kind)}
      WHERE id > ${after} ORDER BY id LIMIT ${some}`,
  )
  for (const { text } of rows) if (text) hear(text)
  return lastOf(rows, some)
}

function judge(db: Db, at: number, after: number, some: number, named: ReadonlySet<string>) {
  const files = db.all<{ id: number; address: string; unnamedSince: number | null }>(
    sql`SELECT id, address, unnamedSince FROM file WHERE id > ${after} ORDER BY id LIMIT ${some}`,
  )
  for (const { id, address, unnamedSince } of files) {
    const isNamed = namesIn(address).some(name => named.has(name))
    if (isNamed !== (unnamedSince === null))
      db.run(sql`UPDATE file SET unnamedSince = ${isNamed ? null : at} WHERE id = ${id}`)
    else if (unnamedSince !== null && unnamedSince <= at - patience) {
      db.run(sql`DELETE FROM file WHERE id = ${id}`)
      dropUploads(db.dataDir, [address])
    }
  }
  return lastOf(files, some)
}
