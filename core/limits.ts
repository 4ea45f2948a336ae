// The longest texts that the server keeps. The app checks them before a change waits for hours to be refused. They
// leave room above what the forms take: a task's time range travels in its description.
import type { Fields } from './value'
import { textOf } from './value'

export interface Limit {
  /** What the field is called on screen. */
  name: string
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

/** Each kind of record says in its own file how long its texts may be; app and server both go by it. */
export function limitTexts<const Limits extends Record<string, Limit>>(kind: string, limits: Limits) {
  kinds.set(kind, limits)
  return limits
}

/** The texts of a kind; none, as long as nobody has loaded its file. */
export const textLimitsOf = (kind: string): Readonly<Record<string, Limit>> => kinds.get(kind) ?? {}

export const hasTexts = (kind: string) => Object.keys(textLimitsOf(kind)).length > 0

/** What the user is told about a text that is too long; nothing when all fit. */
export function tooLong(kind: string, data: Fields): string | undefined {
  const limits = Object.entries(textLimitsOf(kind))
  const over = limits.find(([field, { longest }]) => [...textOf(data[field])].length > longest)
  return over && `${over[1].name}最多 ${over[1].longest} 字`
}
