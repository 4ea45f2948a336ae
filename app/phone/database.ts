// The browser's own database, as a table of values under text keys.

export type Entry = readonly [key: string, value: unknown]

/**
 * Every call rejects where the browser keeps nothing; those that write also when the device is full. They do all of it or
 * nothing, and it stays, whatever happens to the browser, once they have resolved.
 *
 * The start page's first script is made of this function: it uses nothing from outside.
 */
export function database(name: string, table: string) {
  let opened: Promise<IDBDatabase> | undefined
  const under = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}~`) // no key has a letter beyond that
  function open() {
    opened ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(name)
      request.onupgradeneeded = () => request.result.createObjectStore(table)
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
    })
    return opened
  }
  type Work<T> = (entries: IDBObjectStore) => () => T
  async function attempt<T>(mode: IDBTransactionMode, work: Work<T>): Promise<T> {
    const transaction = (await open()).transaction(table, mode, { durability: 'strict' })
    return new Promise((resolve, reject) => {
      const result = work(transaction.objectStore(table))
      transaction.oncomplete = () => resolve(result())
      transaction.onabort = () => reject(transaction.error)
    })
  }
  const run = <T>(mode: IDBTransactionMode, work: Work<T>) =>
    attempt(mode, work).catch(error => {
      if (error?.name === 'QuotaExceededError') throw error
      opened = undefined // a phone may have closed it while the app was away
      return attempt(mode, work)
    })

  return {
    open,
    get: (key: string) =>
      run('readonly', entries => {
        const request = entries.get(key)
        return () => request.result as unknown
      }),
    /** All that stands under keys with these beginnings, in the order of the keys. */
    read: (...prefixes: string[]) =>
      run('readonly', entries => {
        const found = prefixes.map(under).map(range => [entries.getAllKeys(range), entries.getAll(range)] as const)
        return () => new Map(found.flatMap(([keys, all]) => keys.result.map((key, i) => [String(key), all.result[i]])))
      }),
    /** How many characters the texts have that stand under such keys. Of years of records it holds only a few at once. */
    size: (...prefixes: string[]) =>
      run('readonly', entries => {
        let sum = 0
        function add(prefix: string, last?: string) {
          const range = last ? IDBKeyRange.bound(last, `${prefix}~`, true) : under(prefix)
          const keys = entries.getAllKeys(range, 20)
          const texts = entries.getAll(range, 20)
          texts.onsuccess = () => {
            for (const text of texts.result) sum += String(text).length
            if (keys.result.length) add(prefix, String(keys.result.at(-1)))
          }
        }
        for (const prefix of prefixes) add(prefix)
        return () => sum
      }),
    keys: (prefix: string) =>
      run('readonly', entries => {
        const request = entries.getAllKeys(under(prefix))
        return () => request.result.map(String)
      }),
    /**
     * Writes what `make` makes of the value that stands under `key`, with nobody in between; a value of nothing is removed.
     * Of many entries each few milliseconds' worth is a task of its own: nobody has to wait for all of them.
     */
    change: (key: string, make: (present: unknown) => Iterable<Entry>) =>
      run('readwrite', entries => {
        const request = entries.get(key)
        request.onsuccess = () => {
          const all = make(request.result)[Symbol.iterator]()
          const goOn = () => {
            const start = performance.now()
            for (let next = all.next(); !next.done; next = all.next()) {
              const [key, value] = next.value
              const latest = value === undefined ? entries.delete(key) : entries.put(value, key)
              if (performance.now() - start < 5) continue
              latest.onsuccess = goOn
              return
            }
          }
          goOn()
        }
        return () => {}
      }),
    clear: (...prefixes: string[]) =>
      run('readwrite', entries => {
        for (const prefix of prefixes) entries.delete(under(prefix))
        return () => {}
      }),
  }
}
