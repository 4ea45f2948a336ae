// For tests and measurements: somebody who has of each kind as much as he may, and makes each call there is, as heavy as
// its declaration lets him. So whatever is declared is tried, whoever declares it.
import { addDays } from '#core/date'
import type { Fields } from '#core/value'
import { Sql, sql } from './database'
import { Field, firstYear, lastYear, type Shape } from './fields'
import { type AnyRecords, kinds } from './kinds'
import type { Owner } from './owner'
import { mostParts } from './parts'
import type { Route, Routes } from './routes'

const upTo = (count: number) => Array.from({ length: count }, (_, i) => i + 1)
/** What is usual, and what lies at either end of all that a declaration may let in. */
const ends = {
  usual: ({ now }: Owner) => ({ moment: now, number: 2026 }),
  first: () => ({ moment: `${firstYear}-01-01T00:00:00`, number: Number.MIN_SAFE_INTEGER }),
  last: () => ({ moment: `${lastYear}-12-31T23:59:59`, number: Number.MAX_SAFE_INTEGER }),
}
type End = keyof typeof ends
const most = 10_000

/** Long lists are made once: every field is tried with them. */
const lists = new Map<string, unknown[][]>()
function listsAt(moment: string, end: End) {
  const known = lists.get(end + moment)
  if (known) return known
  const day = moment.slice(0, 10)
  const numbers = end === 'usual' ? upTo(most) : Array(most).fill(1)
  const days = end === 'last' ? [day] : upTo(most).map(i => addDays(day, -i))
  const parts = Array(100).fill({ title: '汉', completed: false, reminderTime: moment })
  const made = [most, 5000, 1000, 200, 100, 50, 10, 1].flatMap(size =>
    [numbers, days, parts].map(list => list.slice(0, size)),
  )
  lists.set(end + moment, made)
  return made
}

/** What may stand in a field: the first that fits does. The first record of each kind has the id 1. */
function* valuesAt(owner: Owner, end: End) {
  const { moment, number } = ends[end](owner)
  const day = moment.slice(0, 10)
  yield* listsAt(moment, end)
  yield* [1, number, true, moment, day, moment.slice(11)]
  for (const size of [2000, 1000, 500, 200, 100, 50, 20, 1]) yield '汉,'.repeat(size).slice(0, size)
  yield 'x'
}

function read(owner: Owner, field: Field<unknown>, value: unknown) {
  try {
    return field.read(value, owner.zone)
  } catch {
    return undefined
  }
}
function valueFor(owner: Owner, field: Field<unknown>, end: End = 'usual') {
  for (const value of valuesAt(owner, end))
    if (Array.isArray(value) === (field.column === 'JSON') && read(owner, field, value)) return value
  return undefined
}
const valuesFor = (owner: Owner, shape: Shape, end: End): Fields =>
  Object.fromEntries(Object.entries(shape).map(([name, field]) => [name, valueFor(owner, field, end)]))

/** A record with something in every field; what has a value from the start keeps it. */
const recordOf = (owner: Owner, { fields }: AnyRecords, end: End = 'usual'): Fields =>
  Object.fromEntries(
    Object.entries(fields).map(([name, field]) => {
      const isSet = typeof field.initial === 'number' && !(field.parent ?? field.tie ?? field.subject)
      const isOurs = field.isLocked && ['JSON', 'FLAG'].includes(field.column)
      return [name, (!isSet && !isOurs && valueFor(owner, field, end)) || field.initial]
    }),
  )

/** They belong to the house, or fill by themselves when others are deleted. */
const notOnes = [
  'diyPage',
  'user',
  'session',
  'device',
  'code',
  'try',
  'leaver',
  'group',
  'member',
  'familyInvite',
  'trash',
]

/**
 * Gives somebody so many records of each kind, or as many as he may own and have room for: all of today, and parts of the
 * first ones.
 */
export function fillRoom(owner: Owner, many: number, megabytes = Infinity) {
  const { db, now: createTime } = owner
  db.define(sql`PRAGMA defer_foreign_keys = ON`) // what is said of a record may be made before it
  for (const kind of kinds.values()) {
    if (notOnes.includes(kind.kind)) continue
    kind.insert(owner, { ...recordOf(owner, kind), id: 1, createTime, updateTime: createTime })
    // a whole and its parts are read at once
    const isPart = Object.values(kind.fields).some(({ parent }) => parent)
    const room = (megabytes * 1024 ** 2) / bytesOf(owner, kind)
    repeat(owner, kind, [1], Math.min(isPart ? many / 2 : many, kind.most, room) - 1)
  }
}

/** What somebody's records of a kind take of his room. */
const bytesOf = ({ db, id }: Owner, { kind }: AnyRecords) =>
  db.get<{ bytes: number }>(sql`SELECT bytes FROM room WHERE owner = ${id} AND kind = ${kind}`)?.bytes ?? 0

/** Gives somebody each of these records so many times more. Parts lie in as many wholes as they need. */
export function repeat({ db }: Owner, kind: AnyRecords, ids: number[], times: number, inOne = mostParts) {
  const columns = db.all<{ name: string; isUnique: number }>(
    sql`SELECT name, name <> 'owner' AND name IN (SELECT part.name FROM pragma_index_list(${kind.kind}) AS list
        JOIN pragma_index_info(list.name) AS part WHERE list."unique") AS isUnique
      FROM pragma_table_info(${kind.kind}) WHERE name <> 'id'`,
  )
  if (columns.some(({ name, isUnique }) => isUnique && kind.fields[name]?.subject)) return // once of each record
  const names = columns.map(({ name }) => `"${name}"`).join()
  const values = columns.map(({ name, isUnique }) => {
    const { parent, subject } = kind.fields[name] ?? {}
    const whole = parent ?? subject
    if (whole && whole !== kind.kind) return `1 + more.value / ${Math.floor(inOne / ids.length)}`
    if (parent) return 'more.value' // one in another
    return isUnique ? `first."${name}" || more.value` : `first."${name}"`
  })
  db.run(
    sql`INSERT INTO ${new Sql(`"${kind.kind}" (${names}) SELECT ${values} FROM "${kind.kind}"`)} AS first
      JOIN json_each(${JSON.stringify(upTo(Math.max(0, times)))}) AS more WHERE first.id IN ${ids}`,
  )
}

/** Of all that a field takes the longest. */
function longestFor(owner: Owner, field: Field<unknown>) {
  const { now } = owner
  const part = { title: '汉'.repeat(200), completed: false, reminderTime: now, startTime: now, duration: 1 }
  const items = [now.slice(0, 10), part, '汉'.repeat(20), 1]
  const lists = () =>
    [60_000, most, 1000, 200, 100, 50, 10, 1].flatMap(size => items.map(item => Array(size).fill(item)))
  const values = field.column === 'JSON' ? lists() : ['汉'.repeat(field.longest), ...items]
  const taken = values.map(value => read(owner, field, value)).filter(value => value !== undefined)
  return taken.reduce((a, b) => (JSON.stringify(b).length > JSON.stringify(a).length ? b : a), field.initial)
}

/** One record in each state that there is, with all that a backup may bring in it, or with next to nothing. */
function inEachState(owner: Owner, { kind, fields }: AnyRecords, isLong: boolean): Fields[] {
  const longest = Object.fromEntries(
    Object.entries(fields).map(([name, field]) => [name, isLong && longestFor(owner, field)]),
  )
  const valueIn = (name: string, field: Field<unknown>, state: number) => {
    const named = field.parent ?? field.tie?.kind
    if (named && (named === kind || notOnes.includes(named))) return field.initial
    if (named) return field.parent || state % 2 ? read(owner, field, 1) : field.initial
    if (field.column === 'FLAG') return state % 2 === 1
    if (field.column === 'INTEGER') return read(owner, field, state) ?? read(owner, field, 2026) ?? field.initial
    return longest[name] || read(owner, field, owner.now) || read(owner, field, 'x') || field.initial
  }
  return upTo(5).map(state =>
    Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, valueIn(name, field, state - 1)])),
  )
}

/**
 * Gives somebody as much of one kind as he has room for, or may own. The first and the last are as long as a backup may bring
 * them, those in between short and many. What they name is there in quantity, too.
 */
export function fillWith(owner: Owner, kind: AnyRecords, megabytes: number) {
  const { now: createTime } = owner
  const named = Object.values(kind.fields).flatMap(({ parent, tie }) => kinds.get(parent ?? tie?.kind ?? '') ?? [])
  for (const other of new Set(named))
    if (other !== kind && !notOnes.includes(other.kind) && !other.count(owner))
      fillWith(owner, other, megabytes / 4 / named.length)
  for (const isLong of [true, false, true]) {
    if (kind.count(owner) + 10 > kind.most) return
    const before = bytesOf(owner, kind)
    const ids = inEachState(owner, kind, isLong).map(record =>
      kind.insert(owner, { ...record, createTime, updateTime: createTime }),
    )
    const room = (megabytes * 1024 ** 2) / 4 / (bytesOf(owner, kind) - before)
    // a few more can still be made
    const times = Math.min(room, (kind.most * (isLong ? 0.1 : 0.7)) / ids.length)
    repeat(owner, kind, ids, Math.floor(times) - 1, mostParts / 3 - 10)
  }
}

const modules = import.meta.glob<Routes>(['./modules/*.ts', '!**/*.test.ts'], { eager: true, import: 'default' })
const order = ['GET', 'PUT', 'POST', 'DELETE']
const orderOf = (name: string) => order.indexOf(name.split(' ')[0]!)

/**
 * All calls of people who are signed in, first those that change nothing: with all that may be asked, and with the least;
 * then with the first and the last of what may be.
 */
export function everyCall(owner: Owner) {
  const routes = Object.values(modules).flatMap(routes => [...routes].filter(([, { open }]) => !open))
  const records = Object.fromEntries(
    Object.keys(ends).map(end => [
      end,
      [...kinds.values()].map(kind => ({ ...recordOf(owner, kind, end as End), id: 1 })),
    ]),
  ) as unknown as Record<End, Fields[]>
  return routes
    .sort(([one], [other]) => orderOf(one) - orderOf(other))
    .flatMap(([name, route]) => waysToCall(owner, records, name, route))
}

function waysToCall(owner: Owner, records: Record<End, Fields[]>, name: string, { query = {}, body }: Route) {
  const isReading = name.startsWith('GET')
  const way = (end: End, isLeast = false, page: Fields = {}) => {
    const told = { ...valuesFor(owner, query, end), ...page }
    const asked = Object.entries(told).filter(
      ([name]) => !isLeast || query[name]!.isRequired || name === 'id' || name in page,
    )
    const path = name.replace(/:(\w+)/g, (_, word) => String(told[word]))
    const words = asked.map(([name, value]) => [name, String(value)])
    return {
      name,
      route: `${path}?${new URLSearchParams(words)}`,
      payload: body && payloadFor(owner, body, records[end], end),
    }
  }
  const longestPage = 'pageSize' in query ? [way('usual', true, { pageNo: 1, pageSize: 1000 })] : []
  const ways = [way('usual'), ...(isReading ? [way('usual', true), ...longestPage] : []), way('first'), way('last')]
  const texts = ways.map(way => JSON.stringify(way))
  return name.startsWith('DELETE') ? ways.slice(0, 1) : ways.filter((_, i) => texts.indexOf(texts[i]!) === i)
}

function payloadFor(owner: Owner, body: Shape | Field<unknown>, records: Fields[], end: End) {
  if (!(body instanceof Field)) return valuesFor(owner, body, end)
  const sizeOf = (value: unknown) => Object.keys(read(owner, body, value) ?? {}).length
  // of a record that it takes as many fields as possible
  const fullest = records.reduce((best, each) => (sizeOf(each) > sizeOf(best) ? each : best))
  const before = Object.fromEntries(Object.keys(fullest).map(name => [name, '汉,'.repeat(end === 'usual' ? 1 : 1000)]))
  return valueFor(owner, body, end) ?? { ...fullest, before }
}
