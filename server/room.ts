// How much each user keeps of each kind, how often that has changed, and which records were the last to change. The
// database counts by itself, whoever writes.
import type { Gap } from '#core/change'
import { type Db, Sql, sql } from './database'
import type { Audience } from './kinds'
import { firstCount, gapsSince } from './numbers'
import { houseId, type Owner } from './owner'
import { refuse } from './refusal'

/** What a record takes beside its values: its indexes, its marks for the sync. */
const overhead = 500

/**
 * The row that nobody's records have: its version is the last count that was given, to whomever. Counts follow the clock,
 * as the versions of records do: of both it can be told whether a lost state gave them.
 */
const last = `(SELECT version FROM room WHERE owner = 0 AND kind = '')`
const count = `UPDATE room SET version = max(version + 1, clock()) WHERE owner = 0 AND kind = '';`

export function prepareRoom(db: Db) {
  db.define(sql`CREATE TABLE IF NOT EXISTS room (
    owner INTEGER, kind TEXT, bytes INTEGER NOT NULL, version INTEGER NOT NULL, PRIMARY KEY (owner, kind)
  ) WITHOUT ROWID`)
  db.define(sql`CREATE TABLE IF NOT EXISTS change (
    owner INTEGER, kind TEXT, record INTEGER, version INTEGER NOT NULL, isGone INTEGER NOT NULL,
    PRIMARY KEY (owner, kind, record)
  ) WITHOUT ROWID`)
  db.define(sql`CREATE INDEX IF NOT EXISTS changes ON change (owner, kind, version)`)
  db.run(sql`INSERT OR IGNORE INTO room VALUES (0, '', 0, 0)`)
}

/**
 * What counts the records of a table, notes which of them changed where devices ask for that, and lets those count too who
 * see them beside their owner: triggers by name. Without `columns` they take no room.
 */
export function counting(kind: string, columns: string[], isNoted: boolean, hears?: Audience['hears']) {
  const size = (row: string) =>
    columns.length ? `${overhead} + octet_length(concat(${columns.map(name => `${row}."${name}"`).join()}))` : '0'
  const trigger = (event: string, row: string, bytes: string) => {
    const note = `INSERT OR REPLACE INTO change SELECT owner, kind, ${row}.id, version, ${Number(event === 'DELETE')}
      FROM room WHERE owner = ${row}.owner AND kind = '${kind}';`
    return [
      `${kind} ${event}`,
      `CREATE TRIGGER "${kind} ${event}" AFTER ${event} ON "${kind}" WHEN ${row}.owner <> 0 BEGIN ${count}
      INSERT INTO room VALUES (${row}.owner, '${kind}', ${bytes}, ${last})
      ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes, version = excluded.version;
      ${isNoted ? note : ''} END`,
    ]
  }
  /** A record that is shared no longer is news, too. */
  const call = (event: string, ...rows: string[]) => [
    `${kind} ${event} heard`,
    `CREATE TRIGGER "${kind} ${event} heard" AFTER ${event} ON "${kind}" BEGIN ${count}
      INSERT INTO room SELECT heard, '${kind}', 0, ${last}
      FROM (${rows.map(row => hears!(row, '')).join(' UNION ')}) WHERE TRUE
      ON CONFLICT DO UPDATE SET version = excluded.version; END`,
  ]
  const triggers = [
    trigger('INSERT', 'NEW', size('NEW')),
    trigger('UPDATE', 'NEW', `${size('NEW')} - (${size('OLD')})`),
    trigger('DELETE', 'OLD', `-(${size('OLD')})`),
    ...(hears ? [call('INSERT', 'NEW'), call('UPDATE', 'NEW', 'OLD'), call('DELETE', 'OLD')] : []),
  ]
  return { triggers: Object.fromEntries(triggers) as Record<string, string>, size: new Sql(size(`"${kind}"`)) }
}

/** Counts all records of a kind anew. Which count was given last stays known. */
export function countAgain(db: Db, kind: string, size: Sql) {
  db.run(sql`UPDATE room SET version = (SELECT max(version) FROM room) WHERE owner = 0 AND kind = ''`)
  db.run(sql`DELETE FROM room WHERE kind = ${kind}`)
  db.run(sql`INSERT INTO room SELECT owner, ${kind}, sum(${size}), 1 FROM ${new Sql(`"${kind}"`)}
    WHERE owner <> 0 GROUP BY owner`)
}

/** Raises a count though no record was written: others see it from now on, or no longer. */
export function raise(db: Db, owner: number, kind: string) {
  db.run(new Sql(count))
  db.run(sql`INSERT INTO room VALUES (${owner}, ${kind}, 0, ${new Sql(last)})
    ON CONFLICT DO UPDATE SET version = excluded.version`)
}

/** Notes on records that take room themselves: with them a full account wouldn't find room in another one. */
const beside = ['successor']

const bytesOf = ({ db, id }: Owner) =>
  db.get<{ bytes: number }>(sql`SELECT total(bytes) AS bytes FROM room WHERE owner = ${id} AND kind NOT IN ${beside}`)!
    .bytes

/** Whether a write has left somebody with more than he had, and with more than so many megabytes. */
const exceeds = (owner: Owner, before: number, megabytes: number) =>
  bytesOf(owner) > Math.max(before, megabytes * 1024 ** 2)

/** Runs what may fill someone's room. What leaves him less than he had is always fine. */
export function withinRoom<T>(owner: Owner, write: () => T): T {
  const megabytes = owner.db.recordRoom
  const before = bytesOf(owner)
  const result = write()
  if (exceeds(owner, before, megabytes)) refuse(`你的记录已占满 ${megabytes} MB，请先删除一些，并清空回收站`)
  return result
}

const day = 86_400_000
/** What one may cause in another's account within a day, in bytes: in no real family anybody comes near it. */
const mostByGuest = 5 * 1024 ** 2
/** As much counts of a write that takes no room. */
const least = 1024
/** The rest of his room nobody fills but the owner. */
const guestsShare = 0.8
const byGuests = new WeakMap<Db, { today: number; bytes: Map<string, number> }>()

/**
 * Runs what somebody writes in the name of another one, whose room it takes. It counts as so many bytes at least. What is
 * too much today may be fine tomorrow: a phone that hears 429 tries again.
 */
export function asGuest<T>(owner: Owner, write: () => T, counts = least): T {
  const { db, id, guest } = owner
  const today = Math.floor(db.clock() / day)
  let noted = byGuests.get(db)
  if (noted?.today !== today) byGuests.set(db, (noted = { today, bytes: new Map() }))
  const { bytes } = noted
  const pair = `${guest} ${id}`
  const caused = bytes.get(pair) ?? 0
  if (caused >= mostByGuest) refuse('你今天替对方改得太多了，请明天再试', 429)
  const before = bytesOf(owner)
  const result = write()
  if (exceeds(owner, before, db.recordRoom * guestsShare)) refuse('对方的记录快满了，请等对方删除一些', 429)
  bytes.set(pair, caused + Math.max(counts, bytesOf(owner) - before))
  return result
}

/** Whether someone has so many records of a kind. They are counted only where they take room enough for it. */
export function hasAsMany({ db, id }: Owner, kind: string, many: number) {
  const room = db.get<{ bytes: number }>(sql`SELECT bytes FROM room WHERE owner = ${id} AND kind = ${kind}`)
  if (!room || room.bytes < many * overhead) return false
  const table = new Sql(`"${kind}"`)
  return db.get<{ count: number }>(sql`SELECT count(*) AS count FROM ${table} WHERE owner = ${id}`)!.count >= many
}

/** Rises with each write to one of these kinds, which everybody sees. */
export const versionOf = ({ db }: Owner, kinds: readonly string[]) =>
  db.get<{ version: number }>(
    sql`SELECT total(version) AS version FROM room WHERE owner = ${houseId} AND kind IN ${[...kinds]}`,
  )!.version

/** More changes than that aren't told apart: the whole list is sent. */
const mostChanges = 500

/** How a change says that a record was deleted by itself, or went with its whole. */
const [deleted, wentAlong] = [1, 2]

/** Notes which parts went with an entry of the trash, or come back with it: no more than it takes to send the whole list. */
export const noteParts = ({ db, id }: Owner, kind: string, entry: number, isGone: boolean) =>
  db.run(sql`INSERT OR REPLACE INTO change SELECT ${id}, kind, record, ${new Sql(last)}, ${isGone ? wentAlong : 0}
    FROM hidden WHERE entry = ${entry} AND kind = ${kind} LIMIT ${mostChanges + 1}`)

/**
 * Up to which count a kind stands, and what has changed since a device last heard of it, if the server can tell and the
 * device doesn't want all. Else it learns between which counts something may have been lost since then.
 */
export function changesSince({ db, id }: Owner, kind: string, since: number, isAll = false) {
  const first = firstCount(db)
  const known = db.get<{ version: number }>(sql`SELECT version FROM room WHERE owner = ${id} AND kind = ${kind}`)
  const version = Math.max(first, known?.version ?? 0)
  const lost: Gap[] = since > 0 ? gapsSince(db, since, kind) : []
  if (isAll || since < Math.max(first, 1) || since > version) return { version, ...(lost.length && { lost }) }
  const changes = db.all<{ record: number; isGone: number }>(
    sql`SELECT record, isGone FROM change WHERE owner = ${id} AND kind = ${kind} AND version > ${since}
      LIMIT ${mostChanges + 1}`,
  )
  return changes.length > mostChanges ? { version } : { version, changes }
}

/** So many changes are looked through for deletions. */
const mostLookedThrough = 5000

/**
 * What was deleted since a device last heard of a kind, and at which count: it remembers that, should the server lose it.
 * Parts that went along would go along again.
 */
export function deletedSince({ db, id }: Owner, kind: string, since: number): Record<string, number> {
  const changes = sql`SELECT record, version, isGone FROM change WHERE owner = ${id} AND kind = ${kind}
    AND version > ${since} ORDER BY version DESC LIMIT ${mostLookedThrough}`
  const found = db.all<{ record: number; version: number }>(
    sql`SELECT record, version FROM (${changes}) WHERE isGone = ${deleted}`,
  )
  return Object.fromEntries(found.map(({ record, version }) => [record, version]))
}

/** Whether a record is the user's, or was until he deleted it. */
export const wasOf = ({ db, id }: Owner, kind: string, record: number) =>
  db.get(sql`SELECT 1 FROM change WHERE owner = ${id} AND kind = ${kind} AND record = ${record}`) !== undefined

/** For someone who leaves. */
export function forgetRoom({ db, id }: Owner) {
  db.run(sql`DELETE FROM room WHERE owner = ${id}`)
  db.run(sql`DELETE FROM change WHERE owner = ${id}`)
}
