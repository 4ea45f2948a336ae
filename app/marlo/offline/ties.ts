// What a list takes from the records of other kinds: a habit's check-ins go when the habit is deleted, and an expense shows
// its category's name as that is now.
import type { DataType } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { type Fields, fieldsOf, type Id } from '#core/value'
import { kindOf, kinds } from './kinds'

interface Laid {
  records: readonly Fields[]
  /** What was deleted here, as it was, by its id. */
  gone: Map<string, Fields>
}

/** Whether it is a part of something that was deleted here: that has to come back first. */
export function lacksWhole(dataType: DataType, record: Fields) {
  const { names = {}, partOf = [] } = declaredKinds.get(dataType) ?? {}
  return partOf.some(name => record[name] && kinds.get(names[name]!)?.findGone(record[name] as Id))
}

/** What is a part of something that was deleted here is gone as well. */
export function withoutOrphans(dataType: DataType, laid: Laid): Laid {
  const { names = {}, partOf = [] } = declaredKinds.get(dataType) ?? {}
  const hasGone = (kind: string) => (kind === dataType ? laid.gone.size > 0 : kinds.get(kind)?.hasGone())
  // mostly nothing was deleted: then nobody goes through thousands of parts
  if (!partOf.some(name => hasGone(names[name]!))) return laid
  const gone = new Map(laid.gone)
  const isGone = (kind: string, id: unknown) =>
    Boolean(id) && (kind === dataType ? gone.has(String(id)) : kinds.get(kind)?.findGone(id as Id) !== undefined)
  const isOrphan = (record: Fields) => partOf.some(name => isGone(names[name]!, record[name]))
  let { records } = laid
  // a part may have parts itself
  for (let orphans = records.filter(isOrphan); orphans.length; orphans = records.filter(isOrphan)) {
    for (const record of orphans) gone.set(String(record.id), record)
    records = records.filter(record => !gone.has(String(record.id)))
  }
  return { records, gone }
}

/** Finds a field of the records of a kind: each is looked up once, however many others name it. */
function lookUpOnce(kind: string, field: string) {
  const found = new Map<unknown, { text: unknown } | undefined>()
  return (id: unknown) => {
    if (!found.has(id)) {
      const named = id ? (kinds.get(kind)?.find(id as Id) ?? kinds.get(kind)?.findGone(id as Id)) : undefined
      found.set(id, named && { text: fieldsOf(named)[field] })
    }
    return found.get(id)
  }
}

/** Some records repeat what another one says, an expense its category's name: in a list they repeat what that says now. */
export function withCopies(dataType: DataType) {
  const { names = {}, copies = {} } = declaredKinds.get(dataType) ?? {}
  // an expense's: { copy: 'categoryName', name: 'categoryId', field: 'name', kind: 'accountCategory' }
  const ties = Object.entries(copies).map(([copy, [name, field]]) => ({ copy, name, field, kind: names[name]! }))
  for (const { kind } of ties) void kindOf(kind)
  /** The same record under the same names stays the same object. */
  const known = new WeakMap<Fields, Fields>()
  return (records: readonly Fields[]) => {
    if (!ties.length) return records
    const present = ties.map(({ copy, name, field, kind }) => ({ copy, name, find: lookUpOnce(kind, field) }))
    return records.map(record => {
      const isSame = (one: Fields) =>
        present.every(({ copy, name, find }) => {
          const named = find(record[name])
          return !named || one[copy] === named.text
        })
      if (isSame(record)) return record
      const before = known.get(record)
      if (before && isSame(before)) return before
      const renamed = { ...record }
      for (const { copy, name, find } of present) renamed[copy] = (find(record[name]) ?? { text: record[copy] }).text
      known.set(record, renamed)
      return renamed
    })
  }
}
