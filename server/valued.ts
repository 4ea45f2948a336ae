// Records that are worth something: orders, payments, what somebody has. Only calls of their own write them, each of which
// counts once and by the server's clock; nothing deletes them but the end of an account. Their times are milliseconds.
import type { Fields, Paged } from '#core/value'
import { type Sql, sql } from './database'
import type { Shape, Values } from './fields'
import type { Options } from './kinds'
import { type Owner, ownerOf } from './owner'
import { records } from './records'
import { quoted } from './rows'

export type Valued<S> = Values<S> & { id: number; createTime: number; updateTime: number }
/** Values that all must match; a list stands for any of its values. */
type Match<S> = { [K in keyof Valued<S>]?: Valued<S>[K] | Valued<S>[K][] }

/** How they are read: as all records are. */
export interface Readable<S> {
  find(member: Owner, where?: Sql | Match<S>, how?: { order?: Sql; limit?: number }): Valued<S>[]
  first(member: Owner, where?: Sql | Match<S>): Valued<S> | undefined
  /** The member's own; one that isn't there, or is someone else's, ends the request. */
  get(member: Owner, id: number): Valued<S>
  count(member: Owner, where?: Sql | Match<S>): number
  /** What a page can be asked for, and that page. */
  readonly asked: Shape
  page(member: Owner, asked: Fields, among?: Sql): Paged<Valued<S>>
}

/** A member in whose name the server works, by its own clock and the shop's days, whoever asked and when. */
export const memberOf = ({ db, at, device }: Owner, id: number) => ownerOf(id, db, device?.at ?? at)

/** Declares such a kind. With a `letter` its records get a number that people see, in the field `no`: "D20260131000042". */
export function valued<const S extends Shape>(
  kind: string,
  fields: S,
  { letter, ...options }: Pick<Options<S>, 'index' | 'unique' | 'filters' | 'byOthers'> & { letter?: string } = {},
) {
  // others pay, or have their money back, however many rows somebody has
  const all = records(kind, fields, { ...options, isValued: true, most: Infinity })
  const reads = all as unknown as Readable<S>

  return Object.assign(reads, {
    /** Everybody's, the oldest first, each with its member: for the shop and for what the server does by itself. */
    ofAll: (house: Owner, where: Sql): [Owner, Valued<S>][] =>
      house.db
        .all<{ id: number; owner: number }>(sql`SELECT id, owner FROM ${quoted(kind)} WHERE ${where} ORDER BY id`)
        .map(({ id, owner }) => {
          const member = memberOf(house, owner)
          return [member, reads.get(member, id)]
        }),

    add(member: Owner, values: Partial<Values<S>>) {
      if (member.device) throw new Error(`"${kind}" is written by a call that isn't declared as \`valued\``)
      const id = all.create(member, values)
      const number = member.today.replaceAll('-', '') + String(id).padStart(6, '0')
      if (letter) all.update(member, id, { no: letter + number } as object)
      return reads.get(member, id)
    },

    /** Changes a record only while it is as the caller expects: else there is nothing to be moved, and no answer. */
    move(member: Owner, id: number, from: Match<S>, to: Partial<Values<S>>) {
      if (!reads.first(member, { ...from, id })) return undefined
      all.update(memberOf(member, member.id), id, to)
      return reads.get(member, id)
    },
  })
}
