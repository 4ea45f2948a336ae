// Files that have to outlive the app's end.
import { database } from './database'

const files = database('tallora', 'files')

/** Rejects, like all of them, where the browser keeps nothing; `set` also when the device is full. */
export const keptFiles = {
  set: (name: string, content: unknown) => files.change('', () => [[name, content]]),
  get: files.get,
  remove: (name: string) => files.change('', () => [[name, undefined]]),
  names: () => files.keys(''),
}
