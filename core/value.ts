/** An open record: what came from outside and has not been cleaned yet. */
export type Fields = Record<string, unknown>
export type Id = string | number

/** What the server answers to every call; `code` 0 is success. */
export interface Envelope<T = unknown> {
  code: number
  msg: string
  data: T
}

/** The server answered, and did what it was asked. */
export const isOk = <T>(reply: Envelope<T> | false | '' | undefined): reply is Envelope<T> & { code: 0 } =>
  !!reply && reply.code === 0

/** A list that comes in pages. */
export interface Paged<T> {
  list: T[]
  total: number
}

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The value as an open record, whatever it is. */
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** A list reply comes bare or as a page. */
export const rowsOf = (data: unknown): unknown[] => listOf(isRecord(data) ? data.list : data)

/** What a page hands over to be saved: any of a record's fields, in any form. */
export type Draft<T> = { [Field in keyof T]?: unknown }

/** Texts and numbers as text, anything else as the empty text. */
export const textOf = (value: unknown) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''

/** An id as it came, '' where there is none. */
export const idOf = (value: unknown): Id => (typeof value === 'number' ? value : textOf(value))

/** Ids come as numbers and, out of addresses and storage, as texts. */
export const sameId = (one: unknown, other: unknown) => String(one) === String(other)

/** The id in the reply to a create: bare, or in the record. */
export const createdId = (data: unknown) => idOf(isRecord(data) ? data.id : data)

/** The id as a field to spread; a new record has none. */
export function idField(record: { id?: unknown }): { id?: Id } {
  const id = idOf(record.id)
  return id === '' ? {} : { id }
}

/** Fields that tell one thing under several names, or follow from it: who writes one of them means them all. */
export type Names<T = Fields> = readonly (readonly (keyof T & string)[])[]

/** Whether both say the same. */
export const isEqual = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)

/** What a draft says under several names counts under the one that was written. */
export function settleNames(draft: Fields, before: Fields, names: Names = []): Fields {
  const isWritten = (name: string) => name in draft && !isEqual(draft[name], before[name])
  const stale = names.flatMap(group => (group.some(isWritten) ? group.filter(name => !isWritten(name)) : []))
  return { ...draft, ...Object.fromEntries(stale.map(name => [name, undefined])) }
}

/** The fields of `after` that say something else than those of `before`. */
export const changedFields = <T extends object>(before: object, after: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(after).filter(([name, value]) => !isEqual(value, (before as Fields)[name])),
  ) as Partial<T>

/** The value as a finite number. Null and blank texts are 0, as everywhere in the language; a missing value is not. */
export function toNumber<F = 0>(value: unknown, fallback: F | 0 = 0): number | F {
  // a record has no number, and one with a field "toString" throws when asked for it
  const number = typeof value === 'object' && value ? NaN : Number(value)
  return Number.isFinite(number) ? number : fallback
}

/** The whole number that a text or number begins with. */
export function toInteger<F = 0>(value: unknown, fallback: F | 0 = 0): number | F {
  const number = Number.parseInt(textOf(value), 10)
  return Number.isFinite(number) ? number : fallback
}

/** A list, or a text with commas, as trimmed texts; empty ones are dropped. */
export function parseList(value: unknown): string[] {
  if (!value) return []
  const items = typeof value === 'string' ? value.split(',') : listOf(value)
  return items.map(item => textOf(item).trim()).filter(item => item !== '')
}

/** Tags as they are typed, in every form: a space or a comma ends one, since they travel joined with commas. */
export const splitTags = (text: string) => [...new Set(text.split(/[\s,，、]+/).filter(Boolean))]

/** A choice of several after a tap on one of them: without it or, if it wasn't chosen, with it at the end. */
export const toggled = <T>(chosen: readonly T[], item: T) =>
  chosen.includes(item) ? chosen.filter(other => other !== item) : [...chosen, item]

/** The items under what they have in common, in the order in which that is met. */
export function groupBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key) {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return [...groups]
}

/** The way lists travel: joined with commas. A text stays as it is. */
export const joinList = (value: unknown) => (typeof value === 'string' ? value : parseList(value).join(','))

/**
 * What a JSON text says; nothing when it is empty or can't be read. A complaint tells of the latter in the log, without the
 * error, which quotes the text.
 */
export function parseJson(text: unknown, complaint?: string): unknown {
  try {
    return textOf(text) ? JSON.parse(textOf(text)) : undefined
  } catch {
    if (complaint) console.warn(complaint)
    return undefined
  }
}

/** 32-bit FNV-1a as 8 hexadecimal digits. Stored records hold such digests: it can't change. */
export function digestOf(text: string) {
  let hash = 2166136261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

export const percentOf = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 100) : 0)

/** The order of days and times, which are texts: many times faster than an order by language. */
export const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** Finds what a user searches for in any of the texts; letter case doesn't matter. */
export function finder(search: string) {
  const word = search.trim().toLowerCase()
  return (...texts: string[]) => !word || texts.some(text => text.toLowerCase().includes(word))
}

/** What a table says for a word from outside; words such as "constructor" stand in no table. */
export const lookUp = <T>(table: Readonly<Record<string, T>>, word: unknown): T | undefined =>
  Object.hasOwn(table, textOf(word)) ? table[textOf(word)] : undefined

/**
 * A cleaned record: the clean fields, and every other field as it came. Spreading the record into the clean fields
 * would say the same, but is many times slower on a list of thousands.
 */
export function cleaned<T extends object>(record: Fields, fields: T): T {
  for (const name in record) if (!(name in fields)) (fields as Fields)[name] = record[name]
  return fields
}
