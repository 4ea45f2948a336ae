// What has changed for somebody: his devices are told, so that they needn't ask all the time.
import { type Db, sql } from './database'
import { kinds } from './kinds'
import { houseId, type Owner } from './owner'

type Person = Pick<Owner, 'db' | 'id'>
type Counts = Record<string, number>

/**
 * How often what somebody sees has changed, by kind: "task" counts his own, "task of groups" what his groups share, and
 * "task of all" what everybody sees.
 */
function countsFor({ db, id }: Person): Counts {
  const notes = [...kinds.values()].filter(({ isNote }) => isNote).map(({ kind }) => kind)
  const counts = db.all<{ name: string; count: number }>(
    sql`SELECT kind || CASE owner WHEN ${id} THEN '' WHEN ${houseId} THEN ' of all' ELSE ' of groups' END AS name,
      total(version) AS count FROM room WHERE kind NOT IN ${['', ...notes]} AND owner IN (
        SELECT ${id} UNION SELECT ${houseId} UNION SELECT -groupId FROM member WHERE owner = ${houseId} AND userId = ${id}
      ) GROUP BY name`,
  )
  return Object.fromEntries(counts.map(({ name, count }) => [name, count]))
}

/** For hundreds of people at once, and for the house: as long as somebody's mark stays, he and his groups have no news. */
export function marksOf(db: Db, people: number[]) {
  const marks = db.all<{ id: number; mark: string }>(
    sql`SELECT id, group_concat(version) AS mark FROM (
      SELECT value AS id, value AS owner FROM json_each(${JSON.stringify([houseId, ...new Set(people)])})
      UNION ALL SELECT userId, -groupId FROM member WHERE owner = ${houseId} AND userId IN ${people}
    ) JOIN room USING (owner) WHERE kind <> '' GROUP BY id`,
  )
  return new Map(marks.map(({ id, mark }) => [id, mark]))
}

/** What a window of the app needn't be told. */
interface Known {
  /** How the counts stood at its first call, until it hears of them: its pages have read their lists since. */
  first: Counts | undefined
  /** By how much it has raised them itself. */
  own: Counts
}
const windows = new Map<string, Known>()
const mostWindows = 5000
/** A device may call its window anything: thousands of long names would fill the memory. */
const nameOf = (user: Person, window: string) => `${user.id} ${window.slice(0, 100)}`

/** Does what a window of the app asks for. What it writes is no news to it. */
export function inWindow<T>(user: Person, window: string, isWrite: boolean, work: () => T): T {
  const name = nameOf(user, window)
  const known = windows.get(name)
  if (!window || (known && !isWrite)) return work()
  const before = countsFor(user)
  const own = known?.own ?? {}
  if (!known) windows.set(name, { first: before, own })
  // one that is forgotten hears of its own writes once
  if (windows.size > mostWindows) windows.delete(windows.keys().next().value!)
  const result = work()
  const after = isWrite ? countsFor(user) : before
  for (const kind of Object.keys({ ...before, ...after }))
    if (after[kind] !== before[kind]) own[kind] = (own[kind] ?? 0) + (after[kind] ?? 0) - (before[kind] ?? 0)
  return result
}

/** Where a count differs from what the window heard before, there is something to ask for. */
export function newsFor(user: Person, window = ''): Counts {
  const known = windows.get(nameOf(user, window))
  if (known?.first) {
    const { first } = known
    known.first = undefined
    return first
  }
  const counts = countsFor(user)
  for (const [kind, raised] of Object.entries(known?.own ?? {})) {
    counts[kind] = (counts[kind] ?? 0) - raised
    if (!counts[kind]) delete counts[kind]
  }
  return counts
}
