// Some services answer like the server but keep their records on the device: each one list under one storage key.
import type { Envelope, Fields } from '#core/value'
import { isRecord } from '#core/value'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

/** Answers at once, or after as many milliseconds. */
export function answer<T>(data: T, after = 0): Promise<Envelope<T>> {
  const envelope = { code: 0, msg: '', data }
  return after ? new Promise(resolve => setTimeout(resolve, after, envelope)) : Promise.resolve(envelope)
}

export const refuse = (msg: string): Promise<Envelope<null>> => Promise.resolve({ code: -1, msg, data: null })

let lastId = 0
/** The time in milliseconds; two records of the same moment still get ids of their own. */
export function timeId() {
  lastId = Math.max(Date.now(), lastId + 1)
  return lastId
}

export const timeOf = (value: unknown) =>
  new Date(value instanceof Date || typeof value === 'number' ? value : String(value)).getTime()

export const newestFirst = (field: string) => (one: Fields, other: Fields) => timeOf(other[field]) - timeOf(one[field])

function parse(text: unknown): Fields[] | undefined {
  try {
    const list: unknown = JSON.parse(String(text))
    return Array.isArray(list) ? list.filter(isRecord) : undefined
  } catch {
    return undefined
  }
}

/** What can't be read counts as `initial`, the records that every device starts with. */
export function deviceList(key: string, failure: string, initial: readonly Fields[] = []) {
  /** Stores the list and answers `data`; refuses when the device has no room for it. */
  function keep<T>(records: readonly Fields[], data: T, after?: number): Promise<Envelope<T | null>> {
    try {
      setStorageSync(key, JSON.stringify(records))
    } catch (error) {
      console.error(failure, error)
      return refuse(failure)
    }
    return answer(data, after)
  }
  function read(): Fields[] {
    const text = getStorageSync(key)
    if (!text && initial.length) void keep(initial, null)
    return parse(text) ?? structuredClone([...initial])
  }
  return { read, keep }
}
