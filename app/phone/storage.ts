// Device storage for little things: synchronous, values keep their type, and what can be fetched again gives way to what
// can't. What comes in quantity stands in `kept`.
import { PROTECTED_STORAGE_KEYS } from '#core/storage-keys'

function memory() {
  const items = new Map<string, string>()
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, text: string) => void items.set(key, text),
    removeItem: (key: string) => void items.delete(key),
    keys: () => [...items.keys()],
  }
}

/** Browsers that keep nothing, in private windows for example, refuse at the first touch: then a run's memory serves. */
function openStore(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> & { keys(): string[] } {
  try {
    const { localStorage: items } = window
    items.getItem('')
    return {
      getItem: key => items.getItem(key),
      setItem: (key, text) => items.setItem(key, text),
      removeItem: key => items.removeItem(key),
      keys: () => Array.from({ length: items.length }, (_, i) => items.key(i) ?? ''),
    }
  } catch {
    return memory()
  }
}
const store = openStore()

const { keys } = store
const lengthOf = (key: string) => key.length + (store.getItem(key)?.length ?? 0)

/** What a feature keeps under such a key, the server has too. */
export const isCache = (key: string) => /^tallora-.*-cache$/.test(key) && !PROTECTED_STORAGE_KEYS.has(key)
const largestCache = (except: string) =>
  keys()
    .filter(key => isCache(key) && key !== except)
    .sort((a, b) => lengthOf(b) - lengthOf(a))[0]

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
  /** Throws when the device is full, and would be without its caches: then these stay. */
  set(key: string, value: unknown) {
    if (value === undefined) return store.removeItem(key)
    const text = JSON.stringify(value)
    if (store.getItem(key) === text) return // writing takes a hundred times as long as reading
    const gone: (readonly [key: string, text: string])[] = []
    for (;;) {
      try {
        return store.setItem(key, text)
      } catch (error) {
        const spare = largestCache(key)
        if (!spare) {
          for (const entry of gone) store.setItem(...entry)
          throw error
        }
        gone.push([spare, store.getItem(spare) ?? ''])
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
