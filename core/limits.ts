// What the server takes of a record. The app goes by the same fields before it says that something is saved: what was
// written in a tunnel would be refused hours later.
import { readAll, type Shape, text } from './fields'
import { Refusal } from './refusal'
import type { Fields } from './value'

export interface Limit {
  /** What the field is called on screen. */
  name: string
  /** Leaves room above what the forms take: a task's time range travels in its description. */
  longest: number
}

/** What most kinds of record have. */
export const usualTexts = {
  title: { name: '标题', longest: 200 },
  remark: { name: '备注', longest: 500 },
  tags: { name: '标签', longest: 500 },
} satisfies Record<string, Limit>

/** Of the kinds in use: whoever writes a record has loaded its file. */
const kinds = new Map<string, Record<string, Limit>>()
const shapes = new Map<string, Shape>()

/** Each kind of record says in its own file which texts people write in it, and how long they may be. */
export function limitTexts<const Limits extends Record<string, Limit>>(kind: string, limits: Limits) {
  kinds.set(kind, limits)
  return limits
}

/** The texts of a kind; none, as long as nobody has loaded its file. */
export const textLimitsOf = (kind: string): Readonly<Record<string, Limit>> => kinds.get(kind) ?? {}

export const hasTexts = (kind: string) => Object.keys(textLimitsOf(kind)).length > 0

/** A text, or words, by the kind's own limit. */
export const limited = ({ name, longest }: Limit, field = text) => field(longest).named(name).byHand

/** A kind that devices write says there, too, what each field takes. What only the server writes stands with the server. */
export function takes<const S extends Shape>(kind: string, fields: S): S {
  shapes.set(kind, fields)
  return fields
}

export const fieldsTakenBy = (kind: string): Shape => shapes.get(kind) ?? {}

/** Why the server would refuse what is said of a record, in its own words; nothing when it takes all of it. */
export function complaintAbout(kind: string, data: Fields, isNew: boolean, zone: string): string | undefined {
  const said = Object.entries(fieldsTakenBy(kind)).filter(([name]) => isNew || data[name] !== undefined)
  try {
    readAll(Object.fromEntries(said), data, zone)
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  }
  return undefined
}
