// How a call is declared: who may make it, what it brings, and what is done with it.
import type { Field, Shape, Values } from './fields'
import type { Owner } from './owner'

interface Call<Query, Body, Open> {
  /** Who asks. In an open call nobody may be signed in. */
  user: Open extends true ? Owner | undefined : Owner
  /** For what belongs to no single user. */
  house: Owner
  query: Values<Query>
  body: Values<Body>
  /** The sign-in that the call belongs to; 0 when signed out. */
  session: number
  /** Where the call comes from: what one person can change at will isn't told apart. */
  address: string
  /** The folder in which the server keeps everything. */
  dataDir: string
  /** The file that came with the call. */
  upload(): Promise<Buffer>
}

/**
 * `run` answers at once, in a transaction of its own. What takes time is done in `prepare`, which gives back the rest
 * to be run; what it writes by itself stays, whatever comes after.
 */
type Work<C> =
  { run(call: C): unknown; prepare?: undefined } | { prepare(call: C): Promise<() => unknown>; run?: undefined }

type At<T, K> = K extends keyof T ? T[K] : unknown
type Table<Query, Body, Open> = { [K in keyof Query]: { query?: Query[K] } } & {
  [K in keyof Open]: { open?: Open[K] }
} & {
  [K in keyof Body]: { query?: Shape; body?: Body[K] & (Shape | Field<unknown>); open?: boolean } & Work<
    Call<At<Query, K>, Body[K], At<Open, K>>
  >
}

export type Route = { query?: Shape; body?: Shape | Field<unknown>; open?: boolean } & Work<
  Call<Shape, Field<unknown>, false>
>
/** By method and path: 'PUT /complete'. */
export type Routes = ReadonlyMap<string, Route>

/** The routes of a module below its address. Of two alike the later one counts. */
export function routes<Query, Body, Open>(base: string, ...tables: [...Routes[], Table<Query, Body, Open>]): Routes
export function routes(base: string, ...ready: Routes[]): Routes
export function routes(base: string, ...tables: (Routes | Record<string, Route>)[]): Routes {
  const all = tables.flatMap(table => (table instanceof Map ? [...table] : Object.entries(table)))
  return new Map(all.map(([route, work]) => [route.replace(' ', ` ${base}`), work]))
}
