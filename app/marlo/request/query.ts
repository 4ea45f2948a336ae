import type { Fields } from '#core/value'

const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

/** Writes a record of values as a query. What is absent or null is left out; a list repeats its key. */
export function writeQuery(params: Fields = {}) {
  const pairs = Object.entries(params).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter(each => each !== undefined && each !== null)
      .map(each => [key, textOf(each)]),
  )
  // the app's pages read a blank only in this form, the server in both
  return String(new URLSearchParams(pairs)).replaceAll('+', '%20')
}

export function addQuery(url: string, params?: Fields) {
  const query = writeQuery(params)
  return query ? `${url}${url.includes('?') ? '&' : '?'}${query}` : url
}
