// Files that have to outlive the app's end.
import { database } from './database'

const files = database('tallora', 'files')

/** All but `size` reject where the browser keeps nothing; `set` also when the device is full. */
export const keptFiles = {
  set: (name: string, content: unknown) => files.change('', () => [[name, content]]),
  get: files.get,
  remove: (name: string) => files.change('', () => [[name, undefined]]),
  names: files.keys,
  clear: (prefix: string) => files.change('', () => [[`${prefix}~`, undefined]]),
  /** How many bytes the files take whose names begin so. */
  async size(prefix: string) {
    const contents = await files.read(prefix).catch(() => new Map<string, unknown>())
    return [...contents.values()].reduce<number>((sum, file) => sum + (file instanceof Blob ? file.size : 0), 0)
  },
}
