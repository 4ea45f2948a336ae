// For tests and measurements: somebody who has of each kind as much as he may, and makes each call there is, as heavy as
// its declaration lets him. So whatever is declared is tried, whoever declares it.
import type { Fields } from '#core/value'
import { Sql, sql } from './database'
import { Field, type Shape } from './fields'
import { type AnyRecords, kinds } from './kinds'
import type { Owner } from './owner'
import type { Route, Routes } from './routes'

const upTo = (count: number) => Array.from({ length: count }, (_, i) => i + 1)
/** What may stand in a field: the first that fits does. The first record of each kind has the id 1. */
const valuesAt = ({ now, today }: Owner) => [
  ...[10_000, 5000, 1000, 50, 1].map(upTo),
  ...[1, 2026, true, now, today, now.slice(11), '汉'.repeat(200), '汉'.repeat(20), 'x'],
]

function read(owner: Owner, field: Field<unknown>, value: unknown) {
  try {
    return field.read(value, owner.zone)
  } catch {
    return undefined
  }
}
const valueFor = (owner: Owner, field: Field<unknown>) =>
  valuesAt(owner).find(value => Array.isArray(value) === (field.column === 'JSON') && read(owner, field, value))
const valuesFor = (owner: Owner, shape: Shape): Fields =>
  Object.fromEntries(Object.entries(shape).map(([name, field]) => [name, valueFor(owner, field)]))

/** A record with something in every field; what has a value from the start keeps it. */
const recordOf = (owner: Owner, { fields }: AnyRecords): Fields =>
  Object.fromEntries(
    Object.entries(fields).map(([name, field]) => {
      const isSet = typeof field.initial === 'number' && !(field.parent ?? field.tie ?? field.subject)
      const isOurs = field.isLocked && field.column === 'JSON'
      return [name, (!isSet && !isOurs && valueFor(owner, field)) || field.initial]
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

/** Gives somebody so many records of each kind, or as many as he may own: all of today, and parts of the first ones. */
export function fillRoom(owner: Owner, many: number) {
  const { db, now: createTime } = owner
  db.define(sql`PRAGMA defer_foreign_keys = ON`) // what is said of a record may be made before it
  for (const kind of kinds.values()) {
    if (notOnes.includes(kind.kind)) continue
    kind.insert(owner, { ...recordOf(owner, kind), id: 1, createTime, updateTime: createTime })
    const columns = db.all<{ name: string; isUnique: number }>(
      sql`SELECT name, name <> 'owner' AND name IN (SELECT part.name FROM pragma_index_list(${kind.kind}) AS list
          JOIN pragma_index_info(list.name) AS part WHERE list."unique") AS isUnique
        FROM pragma_table_info(${kind.kind}) WHERE name <> 'id'`,
    )
    if (columns.some(({ name, isUnique }) => isUnique && kind.fields[name]?.subject)) continue // once of each record
    const names = columns.map(({ name }) => `"${name}"`).join()
    const values = columns.map(({ name, isUnique }) => (isUnique ? `first."${name}" || more.value` : `first."${name}"`))
    // a whole and its parts are read at once
    const isPart = Object.values(kind.fields).some(({ parent }) => parent)
    const more = upTo(Math.min(isPart ? many / 2 : many, kind.most) - 1)
    db.run(
      sql`INSERT INTO ${new Sql(`"${kind.kind}" (${names}) SELECT ${values} FROM "${kind.kind}"`)} AS first
        JOIN json_each(${JSON.stringify(more)}) AS more WHERE first.id = 1`,
    )
  }
}

const modules = import.meta.glob<Routes>(['./modules/*.ts', '!**/*.test.ts'], { eager: true, import: 'default' })
const order = ['GET', 'PUT', 'POST', 'DELETE']
const orderOf = (name: string) => order.indexOf(name.split(' ')[0]!)

/** All calls of people who are signed in, first those that change nothing: with all that may be asked, and with the least. */
export function everyCall(owner: Owner) {
  const records = [...kinds.values()].map(kind => ({ ...recordOf(owner, kind), id: 1 }))
  const routes = Object.values(modules).flatMap(routes => [...routes].filter(([, { open }]) => !open))
  return routes
    .sort(([one], [other]) => orderOf(one) - orderOf(other))
    .flatMap(([name, route]) => waysToCall(owner, records, name, route))
}

function waysToCall(owner: Owner, records: Fields[], name: string, { query = {}, body }: Route) {
  const told = valuesFor(owner, query)
  const sizeOf = (value: unknown) => Object.keys(read(owner, body as Field<unknown>, value) ?? {}).length
  // of a record that it takes as many fields as possible
  const fullest = () => records.reduce((best, each) => (sizeOf(each) > sizeOf(best) ? each : best))
  const payload = body instanceof Field ? (valueFor(owner, body) ?? fullest()) : body && valuesFor(owner, body)
  const path = name.replace(/:(\w+)/g, (_, word) => String(told[word]))
  const all = Object.entries(told)
  const least = all.filter(([name]) => query[name]!.isRequired || name === 'id')
  return (name.startsWith('GET') ? [all, least] : [all]).map(asked => {
    const words = asked.map(([name, value]) => [name, String(value)])
    return { name, route: `${path}?${new URLSearchParams(words)}`, payload }
  })
}
