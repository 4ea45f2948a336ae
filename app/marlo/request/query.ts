import type { Fields } from '#core/value'

const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

/** Writes a record of values as a query. What is absent or null is left out; a list repeats its key. */
export function writeQuery(params: Fields = {}) {
  const pairs = Object.entries(params).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter(each => each !== undefined && each !== null)
      .map(each => `${encodeURIComponent(key)}=${encodeURIComponent(textOf(each))}`),
  )
  return pairs.join('&')
}

export function addQuery(url: string, params?: Fields) {
  const query = writeQuery(params)
  return query ? `${url}${url.includes('?') ? '&' : '?'}${query}` : url
}
