// Two devices changed the same list: what each added stays, and what each took away goes.
import { fieldsOf, isEqual, isRecord, listOf, textOf } from './value'

/** By these a thing in a list is known; one that has none of them goes by its type, an automation rule's action say. */
const ownNames = ['id', 'widgetId', 'title']
const nameIn = (thing: unknown) => ownNames.map(name => fieldsOf(thing)[name]).find(Boolean)

/** A second thing of the same name goes by its number, too. */
function byName(things: readonly unknown[]) {
  const named = new Map<string, unknown>()
  const numbers = new Map<string, number>()
  for (const thing of things) {
    const name = isRecord(thing) ? String(nameIn(thing) ?? thing.type) : JSON.stringify(thing)
    const number = (numbers.get(name) ?? 0) + 1
    numbers.set(name, number)
    named.set(`${number} ${name}`, thing)
  }
  return named
}

/**
 * A list in which somebody may tick things off, and change nothing else: it is as it was, but for what he ticked or unticked
 * in the one that he had before him.
 */
export function ticked(now: unknown, before: unknown, sent: unknown): unknown[] {
  const [known, said] = [byName(listOf(before)), byName(listOf(sent))]
  const tickOf = (thing: unknown) => fieldsOf(thing).completed
  return [...byName(listOf(now))].map(([name, thing]) => {
    const isTicked = known.has(name) && said.has(name) && tickOf(known.get(name)) !== tickOf(said.get(name))
    return isTicked ? { ...fieldsOf(thing), completed: tickOf(said.get(name)) } : thing
  })
}

/** `before` is what the writer of either had before him. Where both changed one thing, the newer counts. */
export function merged(before: unknown, older: unknown, newer: unknown): unknown {
  if (isEqual(older, newer) || isEqual(before, older)) return newer
  if (isEqual(before, newer)) return older
  if (Array.isArray(older) && Array.isArray(newer)) return mergedList(before, older, newer)
  if (!isRecord(older) || !isRecord(newer)) return mergedMoment(before, older, newer) ?? newer
  const names = Object.keys({ ...older, ...newer })
  return Object.fromEntries(names.map(name => [name, merged(fieldsOf(before)[name], older[name], newer[name])]))
}

/** A day and a time are two things: who changed the hour doesn't bring back the old day. */
function mergedMoment(...moments: [before: unknown, older: unknown, newer: unknown]) {
  const parts = moments.map(moment => /^(\d{4}-\d\d-\d\d)T(\d\d:\d\d:\d\d)$/.exec(textOf(moment)))
  const [before, older, newer] = parts
  if (!before || !older || !newer) return undefined
  return [1, 2].map(part => merged(before[part], older[part], newer[part])).join('T')
}

function mergedList(before: unknown, older: readonly unknown[], newer: readonly unknown[]) {
  const [known, one, other] = [byName(listOf(before)), byName(older), byName(newer)]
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
      const [older, newer] = [one.get(name), other.get(name)]
      if (!one.has(name) || !other.has(name)) return known.has(name) ? [] : [newer ?? older]
      // each added one that only looks the same by its type; an earlier version says nothing of what was there before it
      const areTwo =
        Array.isArray(before) && !known.has(name) && isRecord(newer) && !nameIn(newer) && !isEqual(older, newer)
      return areTwo ? [older, newer] : [merged(known.get(name), older, newer)]
    })
}
