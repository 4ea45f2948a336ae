// Files that have to outlive the app's closing, in the browser's own database: the key-value storage is too small.

const table = 'files'
let opened: Promise<IDBDatabase> | undefined

function open() {
  opened ??= new Promise((resolve, reject) => {
    const request = indexedDB.open('tallora')
    request.onupgradeneeded = () => request.result.createObjectStore(table)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
  opened.catch(() => {
    opened = undefined
  })
  return opened
}

async function run<T>(mode: IDBTransactionMode, work: (files: IDBObjectStore) => IDBRequest<T>) {
  const transaction = (await open()).transaction(table, mode)
  const request = work(transaction.objectStore(table))
  return new Promise<T>((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = () => reject(transaction.error)
  })
}

/** Rejects, like all of them, where the browser keeps nothing; `set` also when the device is full. */
export const keptFiles = {
  set: (name: string, content: unknown) => run('readwrite', files => files.put(content, name)),
  get: (name: string) => run<unknown>('readonly', files => files.get(name)),
  remove: (name: string) => run('readwrite', files => files.delete(name)),
  names: async () => (await run('readonly', files => files.getAllKeys())).map(String),
}
