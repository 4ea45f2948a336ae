// Two devices changed the same list: what each added stays, and what each took away goes.
import { digestOf, type Fields, fieldsOf, isEqual, isRecord, listOf, textOf } from './value'

const idIn = (thing: unknown) => textOf(fieldsOf(thing).id)
/** What a thing is called that has no id; an automation rule's action goes by its type. */
const ownNames = ['widgetId', 'title']
const nameIn = (thing: unknown) => ownNames.map(name => fieldsOf(thing)[name]).find(Boolean)
const wordsOf = (thing: unknown) =>
  isRecord(thing) ? digestOf(String(nameIn(thing) ?? thing.type)) : JSON.stringify(thing)

/** Things by their ids. One that has none goes by its name and the number of those that are called so. */
function byId<Thing>(things: readonly Thing[]) {
  const named = new Map<string, Thing>()
  const ids = new Set(things.map(idIn))
  const numbers = new Map<string, number>()
  function nextId(name: string): string {
    const number = (numbers.get(name) ?? 0) + 1
    numbers.set(name, number)
    const id = `${number} ${name}`
    return ids.has(id) ? nextId(name) : id // another one was called so before it was renamed
  }
  for (const thing of things) {
    const id = idIn(thing)
    const isNamed = id !== '' && !named.has(id)
    named.set(isNamed ? id : nextId(wordsOf(thing)), thing)
  }
  return named
}

/**
 * The same things, each with an id by which it is known from now on, whatever it is called. It comes from the first name: so
 * the server and all devices find the same one.
 */
export const withOwnIds = <Thing>(things: readonly Thing[]): Thing[] =>
  [...byId(things)].map(([id, thing]) => (isRecord(thing) && thing.id !== id ? { ...thing, id } : thing))

const isMoment = (text: string) => /^\d{4}-\d\d-\d\d(T[\d:]+)?$/.test(text)
const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return value && !isMoment(value) ? [value] : []
  return Object.values(Object(value)).flatMap(textsIn)
}
/** Whether something is written in a thing that didn't stand there before: a tick and another time are no texts. */
function isRewritten(thing: unknown, before: unknown) {
  const known = new Set(textsIn(before))
  return isRecord(thing) && textsIn({ ...thing, id: '' }).some(text => !known.has(text))
}

/**
 * A list in which somebody may tick things off, and change nothing else: it is as it was, but for what he ticked or unticked
 * in the one that he had before him.
 */
export function ticked(now: unknown, before: unknown, sent: unknown): unknown[] {
  const [known, said] = [byId(listOf(before)), byId(listOf(sent))]
  const tickOf = (thing: unknown) => fieldsOf(thing).completed
  return [...byId(listOf(now))].map(([name, thing]) => {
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
  const both: Fields = Object.fromEntries(
    names.map(name => [name, merged(fieldsOf(before)[name], older[name], newer[name])]),
  )
  const id = both.id ?? older.id ?? newer.id // an app that is still open from before may send none
  return id === undefined ? both : { ...both, id }
}

/** A day and a time are two things: who changed the hour doesn't bring back the old day. */
function mergedMoment(...moments: [before: unknown, older: unknown, newer: unknown]) {
  const parts = moments.map(moment => /^(\d{4}-\d\d-\d\d)T(\d\d:\d\d:\d\d)$/.exec(textOf(moment)))
  const [before, older, newer] = parts
  if (!before || !older || !newer) return undefined
  return [1, 2].map(part => merged(before[part], older[part], newer[part])).join('T')
}

function mergedList(before: unknown, older: readonly unknown[], newer: readonly unknown[]) {
  const [known, one, other] = [byId(listOf(before)), byId(older), byId(newer)]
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
      if (!one.has(name) || !other.has(name)) {
        const left = newer ?? older
        return known.has(name) && !isRewritten(left, known.get(name)) ? [] : [left]
      }
      // each added one that only looks the same by its type; an earlier version says nothing of what was there before it
      const areTwo =
        Array.isArray(before) &&
        !known.has(name) &&
        isRecord(newer) &&
        !idIn(newer) &&
        !nameIn(newer) &&
        !isEqual(older, newer)
      return areTwo ? [older, newer] : [merged(known.get(name), older, newer)]
    })
}
