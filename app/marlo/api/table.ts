// An API object is a table: one entry a call, and in the entry all that the wire needs to know.
//
//   getMemoList: get('/tallora/memo/list', { query: of<MemoQuery>, loading: '加载中...' })   getMemoList({ pageNo: 1 })
//   moveMemo:    put('/tallora/memo/move', { query: ['id', 'folder'] })                     moveMemo(5, 'work')
//   deleteMemo:  del('/tallora/memo/delete?id=<id>', { toast: '删除成功' })                  deleteMemo(5)
//
// A method takes the values of its path, then its query, then its body, and last, for whoever needs them, CallOptions.
//
// Only function declarations here: the request client itself stands on a table (the user's record), which may be
// built before this module has run.
import type { Envelope, Fields, Id } from '#core/value'
import type { CallOptions, Custom } from '@/marlo/request'
import { request } from '@/marlo/request'

export type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** What a call sends: a record of some type, or values by name (a name ending in "?" may be left out). */
type Sent = ((value: never) => unknown) | readonly string[]

interface Entry<Query extends Sent, Body extends Sent, Reply> {
  query?: Query
  body?: Body
  /** Values that go along with every call, in its body if it has one; those that the caller gives count instead. */
  fixed?: Fields
  reply?: (value: Reply) => Reply
  /** Text of the loading indicator; `true` shows it without a text of its own, `false` not at all. */
  loading?: string | boolean
  /** Text of the toast after a success, or how it follows from what is sent; `true` takes the default text. */
  toast?: string | true | ((sent: Fields) => string)
  /** Shows no errors. */
  silent?: true
  /** Needs a signed-in user. Every call of a `productApi` does, unless it says `false`. */
  auth?: boolean
  /** `false` sends no access token. */
  token?: false
  timeout?: number
}

export interface Endpoint {
  http: Method
  path: string
  auth?: boolean
}

type PathValues<Path extends string> = Path extends `${string}<${string}>${infer Rest}` ? [Id, ...PathValues<Rest>] : []
type Named<Names> = Names extends readonly [infer First extends string, ...infer Rest]
  ? [...(First extends `${string}?` ? [value?: unknown] : [value: unknown]), ...Named<Rest>]
  : []
type Values<S> = S extends readonly string[]
  ? Named<S>
  : S extends (value: infer Value) => unknown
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

const countOf = (sent: Sent) => (typeof sent === 'function' ? 1 : sent.length)

function collect(sent: Sent, values: unknown[]) {
  if (typeof sent === 'function') return values[0] as Fields | undefined
  return Object.fromEntries(
    sent.map((name, i) => [name.replace('?', ''), values[i]]).filter(([, value]) => value !== undefined),
  )
}

function define<Path extends string, Query extends Sent, Body extends Sent, Reply>(
  http: Method,
  path: Path,
  entry: Entry<Query, Body, Reply>,
) {
  const { query, body, fixed, loading, toast, silent, auth, token, timeout } = entry
  const names = path.match(/<[^>]+>/g) ?? []
  const custom: Partial<Custom> = {}
  if (loading !== undefined) custom.showLoading = loading !== false
  if (typeof loading === 'string') custom.loadingMsg = loading
  if (toast) custom.showSuccess = true
  if (typeof toast === 'string') custom.successMsg = toast
  if (silent) custom.showError = false
  if (token === false) custom.isToken = false
  if (timeout) custom.timeout = timeout
  const endpoint: Endpoint = auth === undefined ? { http, path } : { http, path, auth }

  const call = (...values: unknown[]) => {
    // <id> goes in as it is; <word:text> was typed by a person
    const url = names.reduce<string>((text, name) => {
      const value = String(values.shift() ?? '')
      return text.replace(name, () => (name.endsWith(':text>') ? encodeURIComponent(value) : value))
    }, path)
    const params = query && collect(query, values.splice(0, countOf(query)))
    const data = body && collect(body, values.splice(0, countOf(body)))
    return request<Reply>({
      url,
      method: http,
      ...(params || (fixed && !body) ? { params: body ? params : { ...fixed, ...params } } : {}),
      ...(data || (fixed && body) ? { data: fixed ? { ...fixed, ...data } : data } : {}),
      custom: {
        ...custom,
        ...(typeof toast === 'function' && { successMsg: toast({ ...params, ...data }) }),
        auth: endpoint.auth ?? false,
      },
      options: values[0] as CallOptions | undefined,
    })
  }
  return Object.assign(call, { endpoint }) as Call<[...PathValues<Path>, ...Values<Query>, ...Values<Body>], Reply>
}

type None = readonly []

export function get<const P extends string, const Q extends Sent = None, R = unknown>(
  path: P,
  entry: Entry<Q, None, R> = {},
) {
  return define('GET', path, entry)
}
export function post<const P extends string, const Q extends Sent = None, const B extends Sent = None, R = unknown>(
  path: P,
  entry: Entry<Q, B, R> = {},
) {
  return define('POST', path, entry)
}
export function put<const P extends string, const Q extends Sent = None, const B extends Sent = None, R = unknown>(
  path: P,
  entry: Entry<Q, B, R> = {},
) {
  return define('PUT', path, entry)
}
export function del<const P extends string, const Q extends Sent = None, const B extends Sent = None, R = unknown>(
  path: P,
  entry: Entry<Q, B, R> = {},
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
