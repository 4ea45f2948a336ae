// The browser's own database, as a table of values under text keys.

/** A value of nothing removes what stands there. A key that ends in `~` means all that begin so: they can only be removed. */
export type Entry = readonly [key: string, value: unknown]

/**
 * Every call rejects where the browser keeps nothing; those that write also when the device is full. They do all of it or
 * nothing, and it stays, whatever happens to the browser, once they have resolved. What wasn't done is tried once more:
 * then the functions that a call was given are called again.
 *
 * The start page's first script is made of this function: it uses nothing from outside.
 */
export function database(name: string, table: string) {
  /** Seconds without an answer after which a call is given up. One that has begun may have years of records before it. */
  const [patience, longest] = [5, 60]
  interface Call {
    hasBegun: boolean
    giveUp(): void
  }
  const calls = new Set<Call>()
  let silence = 0
  let clock: ReturnType<typeof setInterval> | undefined
  let opened: Promise<IDBDatabase> | undefined

  function giveUp() {
    silence = 0
    opened?.then(found => found.close()).catch(() => {})
    opened = undefined
    for (const call of calls) call.giveUp()
    calls.clear()
  }
  /** Counts the seconds in which the page could hear: neither those in a pocket nor those in which it was at work itself. */
  function listen() {
    silence++
    if (silence >= ([...calls].some(({ hasBegun }) => hasBegun) ? longest : patience)) giveUp()
    if (calls.size) return
    clearInterval(clock)
    clock = undefined
  }
  type Answers<T> = (resolve: (value: T) => void, reject: (reason: unknown) => void, call: Call) => void
  async function answer<T>(ask: Answers<T>) {
    const call: Call = { hasBegun: false, giveUp() {} }
    if (!calls.size) silence = 0
    calls.add(call)
    clock ??= setInterval(listen, 1000)
    try {
      return await new Promise<T>((resolve, reject) => ask(resolve, reject, call))
    } finally {
      calls.delete(call)
    }
  }

  /** Resolves when the page that was left is shown again. */
  let shown: Promise<unknown> | undefined
  // some browsers stop a page in the middle of what it does here, and every other one would wait for that
  globalThis.addEventListener?.('pagehide', () => {
    shown = new Promise(resolve => addEventListener('pageshow', resolve, { once: true }))
    giveUp()
  })

  async function connect() {
    await shown
    opened ??= answer((resolve, reject, call) => {
      const request = indexedDB.open(name)
      request.onupgradeneeded = () => request.result.createObjectStore(table)
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
      call.giveUp = () => {
        request.onsuccess = () => request.result.close()
        request.transaction?.abort()
        reject(new Error('The database does not open'))
      }
    })
    return opened
  }
  const under = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}~`) // no key has a letter beyond that
  type Work<T> = (entries: IDBObjectStore) => () => T
  async function attempt<T>(mode: IDBTransactionMode, work: Work<T>): Promise<T> {
    const transaction = (await connect()).transaction(table, mode, { durability: 'strict' })
    return answer((resolve, reject, call) => {
      const entries = transaction.objectStore(table)
      const heard = () => {
        call.hasBegun = true
        silence = 0
      }
      transaction.addEventListener('success', heard, { capture: true })
      entries.getKey('') // answered at once, when it is this one's turn
      const result = work(entries)
      transaction.oncomplete = () => resolve(result())
      transaction.onabort = () => reject(transaction.error)
      call.giveUp = () => {
        try {
          transaction.abort()
          reject(new Error('The database does not answer'))
        } catch {} // all is done but for the disk: whether it was written will be told
      }
    })
  }
  async function insist<T>(attempt: () => Promise<T>, tries: number): Promise<T> {
    const before = shown
    try {
      return await attempt()
    } catch (error) {
      if (before !== shown) return insist(attempt, tries) // the page was left meanwhile
      if (tries === 1 || Object(error).name === 'QuotaExceededError') throw error
      opened = undefined // a phone may have closed it while the app was away
      return insist(attempt, tries - 1)
    }
  }
  const run = <T>(mode: IDBTransactionMode, work: Work<T>) => insist(() => attempt(mode, work), 2)

  return {
    open: () => insist(connect, 1),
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
     * Writes what `make` makes of the value that stands under `key`, with nobody in between.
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
              const meant = key.endsWith('~') ? under(key.slice(0, -1)) : key
              const latest = value === undefined ? entries.delete(meant) : entries.put(value, key)
              if (performance.now() - start < 5) continue
              latest.onsuccess = goOn
              return
            }
          }
          goOn()
        }
        return () => {}
      }),
  }
}
