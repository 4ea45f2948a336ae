// Device storage for what comes in quantity: as `storage` is, but large and asynchronous. Values keep their type.
import { isKept } from '#core/storage-keys'
import { database, type Entry } from './database'
import { storage } from './storage'

export type { Entry }

type Table = ReturnType<typeof database>
declare global {
  /** The start page's first script has asked for what the first tab shows, before any other script came. */
  var early: { table: Table; answers: Map<string, ReturnType<Table['read']>> } | undefined
}
const { table: large, answers } = globalThis.early ?? {
  table: database('tallora-kept', 'texts'),
  answers: new Map<string, never>(),
}

const toText = (value: unknown) => JSON.stringify(value) as string | undefined
const fromText = (text: unknown): unknown => (text === undefined ? undefined : JSON.parse(String(text)))
function* textsOf(entries: Iterable<Entry>): Iterable<Entry> {
  for (const [key, value] of entries) yield [key, toText(value)]
}

const smallKeys = (prefix = '') =>
  storage
    .keys()
    .filter(key => isKept(key) && key.startsWith(prefix))
    .sort()
/** Where the browser has no database, in some private windows say: the small storage, as long as that lasts. */
const small: Omit<typeof large, 'open'> = {
  get: async key => toText(storage.get(key)),
  read: async (...prefixes) =>
    new Map(prefixes.flatMap(smallKeys).map((key): Entry => [key, toText(storage.get(key))])),
  keys: async prefix => smallKeys(prefix),
  async change(key, make) {
    const before: Entry[] = []
    try {
      for (const [name, text] of make(toText(storage.get(key)))) {
        before.unshift([name, storage.get(name)])
        storage.set(name, fromText(text))
      }
    } catch (error) {
      for (const [name, value] of before) storage.set(name, value) // all or nothing
      throw error
    }
  },
  clear: async (...prefixes) => prefixes.flatMap(smallKeys).forEach(storage.remove),
}

let chosen: Promise<typeof small> | undefined
const place = () => {
  chosen ??= large.open().then(
    () => large,
    () => small,
  )
  return chosen
}

let coming: Promise<void> | undefined
/** What stands in the small storage comes along: windows with an earlier version of the app still put it there. */
async function whole() {
  const found = await place()
  if (found === large && smallKeys().length) {
    coming ??= bringAlong().finally(() => {
      coming = undefined
    })
    await coming
  }
  return found
}
async function bringAlong() {
  const left = smallKeys().map((key): Entry => [key, toText(storage.get(key))])
  answers.clear()
  try {
    await large.change('', () => left)
    for (const [key, text] of left) if (toText(storage.get(key)) === text) storage.remove(key)
  } catch {} // on a full device it stays where it is
}

let batch: { entries: Entry[]; written: Promise<void> } | undefined
function openBatch() {
  const entries: Entry[] = []
  const written = place().then(found => {
    batch = undefined
    answers.clear()
    return found.change('', () => textsOf(entries))
  })
  return { entries, written }
}

export const kept = {
  get: async (key: string) => fromText(await (await whole()).get(key)),
  /** All that stands under keys with these beginnings, in the order of the keys. */
  async read(...prefixes: string[]) {
    const found = await whole()
    const early = answers.get(prefixes.join())
    answers.delete(prefixes.join())
    const texts = (await early?.catch(() => undefined)) ?? (await found.read(...prefixes))
    return new Map([...texts].map(([key, text]) => [key, fromText(text)]))
  },
  keys: async (prefix: string) => (await whole()).keys(prefix),
  /** How many characters there are under keys with these beginnings. */
  async size(...prefixes: string[]) {
    const texts = await (await whole()).read(...prefixes)
    return [...texts.values()].reduce<number>((sum, text) => sum + String(text).length, 0)
  },
  /**
   * All of it or nothing, together with what else is written at the same moment; a value of nothing is removed. Once it
   * has resolved, what was written stays, whatever happens to the browser. Rejects when the device is full.
   */
  write(entries: readonly Entry[]) {
    batch ??= openBatch()
    batch.entries.push(...entries)
    return batch.written
  },
  /** The same for what `make` makes of the value that stands under `key`, with no other window in between. */
  async change(key: string, make: (present: unknown) => Iterable<Entry>) {
    answers.clear()
    return (await place()).change(key, present => textsOf(make(fromText(present))))
  },
  async clear(...prefixes: string[]) {
    answers.clear()
    return (await place()).clear(...prefixes)
  },
}
