// Device storage: synchronous, values keep their type, and what can be fetched again gives way to what can't.
import { PROTECTED_STORAGE_KEYS, VERSION_HISTORY_KEY } from '#core/storage-keys'

function memory(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'> {
  const items = new Map<string, string>()
  return {
    getItem: key => items.get(key) ?? null,
    setItem: (key, text) => void items.set(key, text),
    removeItem: key => void items.delete(key),
    key: index => [...items.keys()][index] ?? null,
    get length() {
      return items.size
    },
  }
}

/** Browsers that keep nothing, in private windows for example, refuse at the first touch: then a run's memory serves. */
function openStore() {
  try {
    if (typeof window !== 'undefined') {
      window.localStorage.getItem('')
      return window.localStorage
    }
  } catch {}
  return memory()
}
const store = openStore()

const keys = () => Array.from({ length: store.length }, (_, i) => store.key(i) ?? '')
const lengthOf = (key: string) => key.length + (store.getItem(key)?.length ?? 0)

/** What a feature keeps under such a key, the server has too. */
export const isCache = (key: string) => /^tallora-.*-cache$/.test(key) && !PROTECTED_STORAGE_KEYS.has(key)
const largestCache = (except: string) =>
  keys()
    .filter(key => isCache(key) && key !== except)
    .sort((a, b) => lengthOf(b) - lengthOf(a))[0]
/** What gives way to a value: first old versions, whoever's. These drive nothing else out. */
const spareFor = (key: string) =>
  key === VERSION_HISTORY_KEY
    ? undefined
    : (keys().find(other => other.endsWith(VERSION_HISTORY_KEY)) ?? largestCache(key))

/** Calls `fn` when another window of the app has changed what the device keeps. */
export const onStorageChange = (fn: () => unknown) => addEventListener('storage', fn)

export const storage = {
  get(key: string): unknown {
    const text = store.getItem(key)
    if (text === null) return undefined
    try {
      return JSON.parse(text)
    } catch {
      return text // not written by this module
    }
  },
  /** Throws when the device is full and no cache is left to give way. */
  set(key: string, value: unknown) {
    if (value === undefined) return store.removeItem(key)
    const text = JSON.stringify(value)
    if (store.getItem(key) === text) return // writing takes a hundred times as long as reading
    for (;;) {
      try {
        return store.setItem(key, text)
      } catch (error) {
        const spare = spareFor(key)
        if (!spare) throw error
        store.removeItem(spare)
      }
    }
  },
  remove: (key: string) => store.removeItem(key),
  keys,
  /** How many characters a value takes. */
  length: (key: string) => store.getItem(key)?.length ?? 0,
  /** In bytes; browsers count two for each character. */
  size: () => 2 * keys().reduce((sum, key) => sum + lengthOf(key), 0),
}
