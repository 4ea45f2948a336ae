// What may be sent and kept: each field has a type and limits, and refuses what doesn't fit.
import type { DateTime, Day, Time } from './date'
import { merged, withOwnIds } from './merge'
import { largestAmount, roundYuan } from './money'
import { refuse } from './refusal'
import { fieldsOf, isRecord, joinList, lookUp, parseJson, parseList, textOf } from './value'
import { localTime } from './zone'

/** The value in its proper form; undefined when it doesn't fit. */
type Fit<T> = (value: unknown, zone: string, label: string) => T | undefined
type Column = 'TEXT' | 'INTEGER' | 'REAL' | 'FLAG' | 'JSON'

export class Field<T> {
  readonly label: string = '内容'
  readonly isRequired: boolean = false
  readonly isLocked: boolean = false
  /** People write it themselves: a deletion that doesn't know of it gives way, and none of two texts is lost. */
  readonly isByHand: boolean = false
  /** The app offers it, or works it out: nobody types it. A colour, say, or a setting that travels as JSON. */
  readonly isChosen: boolean = false
  /** Characters of a text; 0 for anything else. */
  readonly longest: number = 0
  /** It holds several things: of what two devices did to them, both counts. */
  readonly merge?: typeof merged
  /** What in it is a text of which only one can stand; '' where all that was typed is among its things. */
  readonly typed: (value: unknown) => string = textOf
  /** The kind of record that this field's record is a part of. */
  readonly parent?: string
  /** The kind of record that this field's record says something about. */
  readonly subject?: string
  /** The kind of record that it names. */
  readonly tie?: { kind: string }
  /** A JSON text in which the app names records: `{"goalId":5}`. */
  readonly namesRecords: boolean = false

  constructor(
    readonly column: Column,
    private readonly fit: Fit<T>,
    /** What stands there when nothing was sent. */
    readonly initial: T,
  ) {}

  /** Null and the empty text are nothing. */
  read(value: unknown, zone: string): T {
    const isNothing = value === undefined || value === null || value === ''
    if (this.isRequired && (isNothing || (typeof value === 'string' && !value.trim()))) refuse(`请填写${this.label}`)
    if (isNothing) return this.initial
    return this.fit(value, zone, this.label) ?? refuse(`${this.label}不正确`)
  }

  private but(changes: Partial<Field<unknown>>): this {
    return Object.assign(Object.create(Field.prototype), this, changes)
  }

  /** Another value for when nothing was sent; `or(null)` tells nothing from zero. */
  or<Other>(initial: Other): Field<T | Other> {
    return this.but({ initial, isRequired: false })
  }
  /** How refusals call it. */
  named(label: string): this {
    return this.but({ label })
  }
  get required(): Field<NonNullable<T>> {
    return this.but({ isRequired: true }) as Field<unknown> as Field<NonNullable<T>>
  }
  /** Only the server writes it: what the app sends is passed over. */
  get locked(): this {
    return this.but({ isLocked: true })
  }
  get byHand(): this {
    return this.but({ isByHand: true })
  }
  get chosen(): this {
    return this.but({ isChosen: true })
  }
  upTo(longest: number): this {
    return this.but({ longest })
  }
  merging(merge: typeof merged, typed: Field<T>['typed'] = () => ''): this {
    return this.but({ merge, typed })
  }
  /**
   * The record belongs to the same owner as the one that this names, and goes along with it. One may be a part of another
   * one of its own kind: never of its own parts, and only within the same whole.
   */
  partOf(parent: string): this {
    return this.but({ parent })
  }
  /** Anyone who sees the record that this names may say something about it. It stays his, and goes with that record. */
  about(subject: string): this {
    return this.but({ subject })
  }
  /**
   * The record lives on without the one that this names: while that is deleted, the tie rests, and it is back when that
   * is restored.
   */
  tiedTo(kind: string): this {
    return this.but({ tie: { kind } })
  }
  /** Several things that the app writes as one JSON text: they merge as a list or a record does. */
  get json(): this {
    return this.merging(mergedJson, textOf)
  }
  get withIds(): this {
    return this.json.but({ namesRecords: true })
  }
}

function mergedJson(...texts: [before: unknown, older: unknown, newer: unknown]) {
  const [before, older, newer] = texts.map(text => parseJson(text))
  return older && newer ? JSON.stringify(merged(before, older, newer)) : texts[2]
}

export type Shape = Record<string, Field<unknown>>
export type Values<S> = S extends Field<infer T> ? T : { [K in keyof S]: S[K] extends Field<infer T> ? T : never }

export const text = (longest: number) =>
  new Field<string>(
    'TEXT',
    (value, _zone, label) => {
      if (typeof value !== 'string' && typeof value !== 'number') return undefined
      const sent = String(value)
      // to count the characters of a long text takes a while
      return sent.length > longest && [...sent].length > longest ? refuse(`${label}最多 ${longest} 个字`) : sent
    },
    '',
  ).upTo(longest)

/** Words that travel joined with commas; a list is taken too. */
export const words = (longest: number) => {
  const joined = text(longest)
  return new Field<string>(
    'TEXT',
    (value, zone, label) => joined.named(label).read(Array.isArray(value) ? value.join(',') : value, zone),
    '',
  ).merging((before, older, newer) => joinList(merged(parseList(before), parseList(older), parseList(newer))))
}

function numberOf(value: unknown) {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : undefined
}
const wholeOf = (value: unknown) => {
  const number = numberOf(value)
  return Number.isInteger(number) ? number : undefined
}

export const number = new Field<number>('REAL', numberOf, 0)
export const whole = new Field<number>('INTEGER', wholeOf, 0)
export const within = (least: number, most: number) =>
  new Field<number>(
    'INTEGER',
    value => {
      const number = wholeOf(value)
      return number !== undefined && number >= least && number <= most ? number : undefined
    },
    least,
  )

/** The id of a record. What can't be one, a temporary id say, finds nothing, like any id that isn't there. */
export const id = new Field<number>('INTEGER', value => Math.max(0, wholeOf(value) ?? 0), 0)

export const flag = new Field<boolean>(
  'FLAG',
  value => (typeof value === 'boolean' ? value : lookUp({ true: true, 1: true, false: false, 0: false }, value)),
  false,
)

/** One of a few values; the first one is the initial one. */
export const oneOf = <const V extends string | number>(...options: V[]) =>
  new Field<V>(
    typeof options[0] === 'number' ? 'INTEGER' : 'TEXT',
    value => options.find(option => String(option) === textOf(value)),
    options[0]!,
  )

/** Days and moments lie in these years, as they do in calendars: none is so far away that counting to it takes long. */
export const [firstYear, lastYear] = [1900, 2100]
const isInCalendar = (moment: DateTime) => moment >= String(firstYear) && moment < String(lastYear + 1)

/** A clock time in any form that apps write; one that names its zone is turned into the user's own. */
function momentOf(value: unknown, zone: string): DateTime | undefined {
  if (typeof value !== 'string') return undefined
  const [, day = '', time = '00:00', seconds = ':00', offset] =
    value.match(/^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(:\d\d)?(?:\.\d+)?(Z|[+-]\d\d:?\d\d)?)?$/) ?? []
  const moment = `${day}T${time}${seconds}`
  // a day that the calendar lacks comes back as another one
  const at = new Date(`${moment}Z`)
  if (Number.isNaN(at.getTime()) || at.toISOString().slice(0, 19) !== moment) return undefined
  const instant = Date.parse(moment + (offset ?? 'Z'))
  if (Number.isNaN(instant)) return undefined
  const local = offset ? localTime(instant, zone) : moment
  return isInCalendar(local) ? local : undefined
}

export const dateTime = new Field<DateTime | null>('TEXT', momentOf, null).merging(merged)
export const day = new Field<Day | null>('TEXT', (value, zone) => momentOf(value, zone)?.slice(0, 10), null)
export const time = new Field<Time | null>('TEXT', value => momentOf(`2000-01-01T${value}`, '')?.slice(11), null)

/** At most so many values of one kind: a list, or in a query a text with commas. */
export const list = <T>(item: Field<T>, most: number) =>
  new Field<T[]>(
    'JSON',
    (value, zone, label) => {
      const items = typeof value === 'string' ? value.split(',') : value
      if (!Array.isArray(items)) return undefined
      if (items.length > most) refuse(`${label}最多 ${most} 项`)
      return items.map(each => item.read(each, zone))
    },
    [],
  ).merging(merged)

/** A list of things that people rename: each has an id of its own, and is known by that. */
export const things = <const S extends Shape>(shape: S, most: number) => {
  const all = list(record({ id: text(100), ...shape }), most)
  return new Field(all.column, (value, zone, label) => withOwnIds(all.named(label).read(value, zone)), []).merging(
    merged,
  )
}

/** A record inside a record. */
export const record = <const S extends Shape>(shape: S) =>
  new Field<Values<S> | null>(
    'JSON',
    (value, zone) => (isRecord(value) ? readAll(shape, value, zone) : undefined),
    null,
  ).merging(merged)

/** Anything that JSON can say, up to so many characters of it. */
export const anything = (longest: number) =>
  new Field<unknown>(
    'JSON',
    (value, _zone, label) => {
      try {
        return JSON.stringify(value).length > longest ? refuse(`${label}太长`) : value
      } catch (error) {
        if (error instanceof RangeError) return undefined // thousands of brackets, one in another
        throw error
      }
    },
    null,
  ).merging(merged)

/** Every value of a shape; nothing else is taken. */
export const readAll = <const S extends Shape>(shape: S, sent: unknown, zone: string) =>
  Object.fromEntries(
    Object.entries(shape).map(([name, field]) => [name, field.read(fieldsOf(sent)[name], zone)]),
  ) as Values<S>

export const read = <const S extends Shape | Field<unknown>>(wanted: S, sent: unknown, zone: string) =>
  (wanted instanceof Field ? wanted.read(sent, zone) : readAll(wanted, sent, zone)) as Values<S>

/** The app may come by either: on a page that is "https", "http:elsewhere/a.png" is another server. */
const here = ['http://this.server', 'https://this.server']
/** As a browser reads it: "/\\elsewhere/a.png" is another server, too. */
const isHere = (address: string) => here.every(server => originOf(address, server) === server)
function originOf(address: string, server: string) {
  try {
    return new URL(address, server).origin
  } catch {
    return undefined
  }
}
/**
 * A picture that others see, as a file of this server. From any other one its maker would learn who looks at it, when and
 * from where.
 */
export const picture = new Field<string>(
  'TEXT',
  (value, zone, label) => [text(500).named(label).read(value, zone)].find(isHere),
  '',
)

/** An amount of money, to the fen. */
export const yuan = new Field<number>(
  'REAL',
  value => {
    const amount = roundYuan(numberOf(value) ?? Number.NaN)
    return Math.abs(amount) <= largestAmount ? amount : undefined
  },
  0,
).named('金额')
