// Device storage for what comes in quantity: as `storage` is, but large and asynchronous. Values keep their type.
import { isKept } from '#core/storage-keys'
import { database, type Entry } from './database'
import { inSlices } from './slices'
import { storage } from './storage'

export type { Entry }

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
  size: async (...prefixes) =>
    prefixes.flatMap(smallKeys).reduce((sum, key) => sum + String(toText(storage.get(key))).length, 0),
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

/** Nobody waits longer for a database that doesn't open. */
const patience = 5000
let chosen: Promise<typeof small> | undefined
const place = () => {
  const tooLate = () => new Promise((_, reject) => setTimeout(reject, patience))
  chosen ??= Promise.race([large.open(), tooLate()]).then(
    () => large,
    () => {
      answers.clear() // those never come
      return small
    },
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

/** The last write that was asked for: what comes after it finds it done. */
let last: Promise<unknown> = Promise.resolve()
/** What is to be written while the device is still at the last write goes in one: a long queue needs some forty. */
let batch: { entries: Entry[]; writes: number; done: Promise<void> } | undefined
function inTurn(work: (found: typeof small) => Promise<void>) {
  batch = undefined
  const done = last.then(place).then(found => {
    answers.clear()
    return work(found)
  })
  last = done.catch(() => {})
  return done
}
function openBatch() {
  const entries: Entry[] = []
  const done = inTurn(found => {
    if (batch?.entries === entries) batch = undefined
    return found.change('', () => textsOf(entries))
  })
  return { entries, writes: 0, done }
}
/** The database, when all that was to be written before stands in it. */
async function upToDate() {
  await last
  return whole()
}

export const kept = {
  get: async (key: string) => fromText(await (await upToDate()).get(key)),
  /** All that stands under keys with these beginnings, in the order of the keys. */
  async read(...prefixes: string[]) {
    const found = await upToDate()
    const early = answers.get(prefixes.join())
    answers.delete(prefixes.join())
    const texts = (await early?.catch(() => undefined)) ?? (await found.read(...prefixes))
    const values = new Map<string, unknown>()
    await inSlices(texts, ([key, text]) => values.set(key, fromText(text)))
    return values
  },
  keys: async (prefix: string) => (await upToDate()).keys(prefix),
  /** How many characters there are under keys with these beginnings. */
  size: async (...prefixes: string[]) => (await upToDate()).size(...prefixes),
  /**
   * All of it or nothing; a value of nothing is removed. Once it has resolved, what was written stays, whatever happens to
   * the browser. Rejects when the device is full.
   */
  async write(entries: readonly Entry[]) {
    batch ??= openBatch()
    const mine = batch
    mine.entries.push(...entries)
    mine.writes++
    try {
      await mine.done
    } catch (error) {
      if (mine.writes === 1) throw error
      await inTurn(found => found.change('', () => textsOf(entries))) // the fault may be another's
    }
  },
  /** The same for what `make` makes of the value that stands under `key`, with no other window in between. */
  change: (key: string, make: (present: unknown) => Iterable<Entry>) =>
    inTurn(found => found.change(key, present => textsOf(make(fromText(present))))),
  clear: (...prefixes: string[]) => inTurn(found => found.clear(...prefixes)),
}
