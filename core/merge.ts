// Two devices changed the same list: what each added stays, and what each took away goes.
import { fieldsOf, isEqual, isRecord, listOf } from './value'

/** A record in a list goes by its id or, without one, by its title; a second one of that name by that. */
function byName(things: readonly unknown[]) {
  const named = new Map<string, unknown>()
  for (const thing of things) {
    let name = isRecord(thing) ? String(thing.id || thing.title) : JSON.stringify(thing)
    while (named.has(name)) name += ' again'
    named.set(name, thing)
  }
  return named
}

/** `before` is what the writer of either had before him. Where both changed one thing, the newer counts. */
export function merged(before: unknown, older: unknown, newer: unknown): unknown {
  if (isEqual(older, newer) || isEqual(before, older)) return newer
  if (isEqual(before, newer)) return older
  if (Array.isArray(older) && Array.isArray(newer)) return mergedList(listOf(before), older, newer)
  if (!isRecord(older) || !isRecord(newer)) return newer
  const names = Object.keys({ ...older, ...newer })
  return Object.fromEntries(names.map(name => [name, merged(fieldsOf(before)[name], older[name], newer[name])]))
}

function mergedList(before: readonly unknown[], older: readonly unknown[], newer: readonly unknown[]) {
  const [known, one, other] = [byName(before), byName(older), byName(newer)]
  /** What only the older list has, by what it stands behind there. */
  const behind = new Map<string, string[]>()
  let last = ''
  for (const name of one.keys()) {
    if (other.has(name)) last = name
    else if (behind.has(last)) behind.get(last)!.push(name)
    else behind.set(last, [name])
  }
  return ['', ...other.keys()]
    .flatMap(name => [name, ...(behind.get(name) ?? [])])
    .slice(1)
    .flatMap(name => {
      if (one.has(name) && other.has(name)) return [merged(known.get(name), one.get(name), other.get(name))]
      return known.has(name) ? [] : [other.get(name) ?? one.get(name)]
    })
}
