// An API object is a table: one entry a call, and in the entry all that the wire needs to know.
//
//   getMemoList: get('/tallora/memo/list', { query: of<MemoQuery>, loading: '加载中...' })   getMemoList({ pageNo: 1 })
//   moveMemo:    put('/tallora/memo/move', { query: ['id', 'folder'] })                     moveMemo(5, 'work')
//   deleteMemo:  del('/tallora/memo/delete?id=<id>', { toast: '删除成功' })                  deleteMemo(5)
//
// A method takes the values of its path, then those of its query or body, and last, for whoever needs them, CallOptions.
import type { Envelope, Fields, Id } from '#core/value'
import type { CallOptions, Custom } from '@/marlo/request'
import { request } from '@/marlo/request'

export type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** What a caller gives: a record of some type, or values by name (a name ending in "?" may be left out). */
type Given = ((value: never) => unknown) | readonly string[]

interface Entry<G extends Given, Reply> {
  /** A call sends a query or a body. */
  query?: G
  body?: G
  /** What goes out, where it isn't just what the caller gave: with defaults, or in another form. */
  sends?: (given: Fields) => Fields
  reply?: (value: Reply) => Reply
  /** Text of the loading indicator; `true` shows it without a text of its own, `false` not at all. */
  loading?: string | boolean
  /** Text of the toast after a success, or how it follows from what is sent; `true` takes the default one, none. */
  toast?: string | true | ((sent: Fields) => string)
  /** Shows no errors. */
  silent?: true
  /** Needs a signed-in user. Every call of a `productApi` does, unless it says `false`. */
  auth?: boolean
  /** `false` sends no access token. */
  token?: false
  timeout?: number
  /**
   * `false` for what isn't offered again where nobody answered: what only asks, or happens in the background, and what the
   * server keeps no answer to.
   */
  outcome?: false
}

export interface Endpoint {
  http: Method
  path: string
  outcome?: false | undefined
  auth?: boolean | undefined
}

type PathValues<Path extends string> = Path extends `${string}<${string}>${infer Rest}` ? [Id, ...PathValues<Rest>] : []
type Named<Names> = Names extends readonly [infer First extends string, ...infer Rest]
  ? [...(First extends `${string}?` ? [value?: unknown] : [value: unknown]), ...Named<Rest>]
  : []
type Values<G> = G extends readonly string[]
  ? Named<G>
  : G extends (value: infer Value) => unknown
    ? Partial<Value> extends Value
      ? [record?: Value]
      : [record: Value]
    : []

export interface Call<Arguments extends unknown[], Reply> {
  (...values: [...Arguments, options?: CallOptions]): Promise<Envelope<Reply> | false>
  endpoint: Endpoint
}

/** Names a type where a value is expected: `body: of<Memo>`, `reply: of<Memo[]>`. */
export function of<T>(value: T): T {
  return value
}
/** An open record, for calls whose callers settle what they send. */
export function fields(value: Fields): Fields {
  return value
}

function define<Path extends string, G extends Given, Reply>(http: Method, path: Path, entry: Entry<G, Reply>) {
  const { query, body, sends, loading, toast, silent, auth, token, timeout, outcome } = entry
  const custom: Partial<Custom> = {}
  if (loading !== undefined) custom.showLoading = loading !== false
  if (typeof loading === 'string') custom.loadingMsg = loading
  if (toast) custom.showSuccess = true
  if (typeof toast === 'string') custom.successMsg = toast
  if (silent) custom.showError = false
  if (token === false) custom.isToken = false
  if (timeout) custom.timeout = timeout
  if (outcome === false) custom.hasOutcome = false
  const endpoint: Endpoint = { http, path, auth, outcome }

  const call = (...values: unknown[]) => {
    const url = path.replace(/<\w+>/g, () => String(values.shift() ?? ''))
    const given = take(query ?? body, values)
    const sent = sends ? sends(given ?? {}) : given
    return request<Reply>({
      url,
      method: http,
      [body ? 'data' : 'params']: sent,
      custom: {
        ...custom,
        ...(typeof toast === 'function' && { successMsg: toast(sent ?? {}) }),
        auth: endpoint.auth ?? false,
      },
      options: values[0] as CallOptions | undefined,
    })
  }
  return Object.assign(call, { endpoint }) as Call<[...PathValues<Path>, ...Values<G>], Reply>
}

/** Takes off the front of a caller's values what belongs to the query or the body. */
function take(given: Given = [], values: unknown[]) {
  if (typeof given === 'function') return values.shift() as Fields | undefined
  if (!given.length) return undefined
  const pairs = given.map(name => [name.replace('?', ''), values.shift()])
  return Object.fromEntries(pairs.filter(([, value]) => value !== undefined)) as Fields
}

type None = readonly []

export function get<const P extends string, const G extends Given = None, R = unknown>(
  path: P,
  entry: Entry<G, R> = {},
) {
  return define('GET', path, entry)
}
export function post<const P extends string, const G extends Given = None, R = unknown>(
  path: P,
  entry: Entry<G, R> = {},
) {
  return define('POST', path, entry)
}
export function put<const P extends string, const G extends Given = None, R = unknown>(
  path: P,
  entry: Entry<G, R> = {},
) {
  return define('PUT', path, entry)
}
export function del<const P extends string, const G extends Given = None, R = unknown>(
  path: P,
  entry: Entry<G, R> = {},
) {
  return define('DELETE', path, entry)
}

/** A call of the table, or a method that stands on others and has no endpoint of its own. */
type Member = ((...values: never[]) => unknown) & { endpoint?: Endpoint }

/** The product's own calls: each needs a signed-in user, unless its line says otherwise. */
export function productApi<Table extends Record<string, Member>>(table: Table): Table {
  for (const { endpoint } of Object.values(table)) if (endpoint) endpoint.auth ??= true
  return table
}

/** The usual calls of a kind of record, as the server's `crud` answers them and stores take them. Pages tell the outcome. */
export const recordApi = <const Base extends string>(base: Base) =>
  productApi({
    list: get(`${base}/list`, { query: fields }),
    detail: get(`${base}/detail?id=<id>`),
    create: post(`${base}/create`, { body: fields }),
    update: put(`${base}/update`, { body: fields }),
    delete: del(`${base}/delete?id=<id>`),
  })
