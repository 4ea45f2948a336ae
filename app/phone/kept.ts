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
      for (const [name, text] of make(toText(storage.get(key))))
        for (const each of name.endsWith('~') ? smallKeys(name.slice(0, -1)) : [name]) {
          before.unshift([each, storage.get(each)])
          storage.set(each, fromText(text))
        }
    } catch (error) {
      for (const [name, value] of before) storage.set(name, value) // all or nothing
      throw error
    }
  },
}

let chosen: Promise<typeof small> | undefined
const place = () => {
  chosen ??= large.open().then(
    () => large,
    () => {
      answers.clear() // those never come
      return small
    },
  )
  return chosen
}

/** How the keys begin under which the small storage has what a page was writing when it was left. */
const unwritten = 'unwritten:'
let coming: Promise<void> | undefined
/** What stands in the small storage comes along: windows with an earlier version of the app still put it there. */
async function whole() {
  const found = await place()
  const keys = () => smallKeys(found === large ? '' : unwritten)
  if (keys().length) {
    coming ??= bringAlong(found, keys).finally(() => {
      coming = undefined
    })
    await coming
  }
  return found
}
async function bringAlong(found: typeof small, keys: () => string[]) {
  let brought: Entry[] = []
  answers.clear()
  try {
    await found.change('', () => {
      brought = keys().map(key => [key, toText(storage.get(key))]) // as it stands now: this page may just have been shown again
      return brought.flatMap(([key, text]) => (key.startsWith(unwritten) ? entriesIn(text) : [[key, text]]))
    })
    for (const [key, text] of brought) if (toText(storage.get(key)) === text) storage.remove(key)
  } catch {} // on a full device it stays where it is
}
/** JSON has only null for nothing. */
const entriesIn = (text: unknown) => (fromText(text) as Entry[]).map(([key, text]): Entry => [key, text ?? undefined])

/** The last write that was asked for: what comes after it finds it done. */
let last: Promise<unknown> = Promise.resolve()
/** What is to be written while the device is still at the last write goes in one: a long queue needs some forty. */
let batch: { entries: Entry[]; writes: number; done: Promise<void> } | undefined
function inTurn(work: (found: typeof small) => Promise<void>) {
  batch = undefined
  const done = last.then(whole).then(found => {
    answers.clear()
    return work(found)
  })
  last = done.catch(() => {})
  return done
}
/** What isn't in the database yet, in its order. */
const writes = new Set<Entry[]>()
async function enter(entries: Entry[]) {
  writes.add(entries)
  try {
    await inTurn(found => {
      if (batch?.entries === entries) batch = undefined
      return found.change('', () => textsOf(entries))
    })
  } finally {
    writes.delete(entries)
  }
}
function openBatch() {
  const entries: Entry[] = []
  return { entries, writes: 0, done: enter(entries) }
}

/** Since the page was left: what it left behind, and where. */
let left: { key: string; texts: readonly Entry[] } | undefined
/** A page that is left hears no more of the database, and may never be shown again: the small storage answers at once. */
function leaveBehind() {
  if (!left || !writes.size) return
  try {
    const texts = [...left.texts, ...[...writes].flatMap(entries => [...textsOf(entries)])]
    storage.set(left.key, texts)
    left.texts = texts
    for (const entries of writes) entries.length = 0
  } catch {} // too much for it: it is written when the page is shown again
}
globalThis.addEventListener?.('pagehide', () => {
  left = { key: unwritten + (Date.now() + Math.random()), texts: [] }
  leaveBehind()
})
globalThis.addEventListener?.('pageshow', () => {
  left = undefined
})

let isAsked = false
/** Browsers throw away what a site holds when nobody comes for a week, or room is short, unless they were asked to keep it. */
function askToKeep() {
  if (!isAsked) globalThis.navigator?.storage?.persist?.().catch(() => {})
  isAsked = true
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
    leaveBehind()
    askToKeep()
    try {
      await mine.done
    } catch (error) {
      if (mine.writes === 1) throw error
      await enter([...entries]) // the fault may be another's
    }
  },
  /** The same for what `make` makes of the value that stands under `key`, with no other window in between. */
  change: (key: string, make: (present: unknown) => Iterable<Entry>) =>
    inTurn(found => found.change(key, present => textsOf(make(fromText(present))))),
  clear: (...prefixes: string[]) => kept.write(prefixes.map(prefix => [`${prefix}~`, undefined])),
}
