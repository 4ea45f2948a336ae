// How a call is declared: who may make it, what it brings, and what is done with it.
import type { Field, Shape, Values } from './fields'
import type { Owner } from './owner'
import type { Settings } from './settings'

export interface Write {
  method: 'POST' | 'PUT' | 'DELETE'
  url: string
  headers: Record<string, string>
  payload?: string
}

export interface Call<Query, Body, Open> {
  /** Who asks. In an open call nobody may be signed in. */
  user: Open extends true ? Owner | undefined : Owner
  /** For what belongs to no single user. Its clock is the server's, by which all that has a value is counted. */
  house: Owner
  query: Values<Query>
  body: Values<Body>
  /** The sign-in that the call belongs to; 0 when signed out. */
  session: number
  /** Where the call comes from: what one person can change at will isn't told apart. */
  address: string
  /** The device that the call comes from, for calls about accounts. */
  device: string
  /** The folder in which the server keeps everything. */
  dataDir: string
  /** Has another call answered, as if it had come by itself. */
  ask(write: Write): Promise<unknown>
  settings: Settings
  /** The file that comes with the call. */
  upload(): AsyncIterable<Buffer>
  /**
   * Does a part of something long in a transaction of its own, and lets others in before the next. Sent again, a call
   * does only the parts that it hadn't done.
   */
  part<T>(work: () => T): Promise<T>
  /**
   * Does many small steps, and lets others in whenever these have taken a moment. A call that was cut short, by a power cut
   * say, does them all again: each has to leave the same when it is done twice.
   */
  steps(work: Iterable<() => unknown>): Promise<void>
}

/**
 * `run` answers at once, in a transaction of its own; records' `each` as an answer is read while it is sent. What takes
 * time is done in `prepare`, which gives back the rest to be run; what it writes by itself stays, whatever comes after.
 */
type Work<C> =
  { run(call: C): unknown; prepare?: undefined } | { prepare(call: C): Promise<() => unknown>; run?: undefined }

type At<T, K> = K extends keyof T ? T[K] : unknown
type Table<Query, Body, Open> = { [K in keyof Query]: { query?: Query[K] } } & {
  [K in keyof Open]: { open?: Open[K] }
} & {
  [K in keyof Body]: {
    query?: Shape
    body?: Body[K] & (Shape | Field<unknown>)
    open?: boolean
    /** It moves something that is worth something: it needs a `change-id`, and its clock and days are the server's alone. */
    valued?: true
    /** The longest body in bytes, where 256 KB don't do. */
    longest?: number
    /** Whoever makes it leaves: his browser is told to forget the pictures and recordings that it keeps. */
    forgets?: true
    /**
     * For what is the same for everybody: the kinds that the answer follows from, with nothing else. While they stay as
     * they are, it isn't sent again.
     */
    reads?: string[]
    /** What is answered tells of other people, who may leave: it isn't kept, and done twice is done once. */
    keepsNoAnswer?: true
  } & Work<Call<At<Query, K>, Body[K], At<Open, K>>>
}

export type Route = {
  query?: Shape
  body?: Shape | Field<unknown>
  open?: boolean
  valued?: true
  longest?: number
  forgets?: true
  reads?: string[]
  keepsNoAnswer?: true
} & Work<Call<Shape, Field<unknown>, false>>
/** By method and path: 'PUT /complete'. */
export type Routes = ReadonlyMap<string, Route>

/** The routes of a module below its address. Of two alike the later one counts. */
export function routes<Query, Body, Open>(base: string, ...tables: [...Routes[], Table<Query, Body, Open>]): Routes
export function routes(base: string, ...ready: Routes[]): Routes
export function routes(base: string, ...tables: (Routes | Record<string, Route>)[]): Routes {
  const all = tables.flatMap(table => (table instanceof Map ? [...table] : Object.entries(table)))
  return new Map(all.map(([route, work]) => [route.replace(' ', ` ${base}`), work]))
}
