// What everybody sees, and what people say of it. What groups share stands in groups.
import { sql } from './database'
import { type Field, id } from './fields'
import type { Audience } from './kinds'
import { houseId, type Owner } from './owner'
import { records } from './records'
import { nameOf } from './rows'

/** Everybody who is signed in; with the name of a flag only what says so, and what belongs to the house. */
export const everybody = (flag = ''): Audience => ({
  isPublic: true,
  sees: () => (flag ? sql`(${nameOf(flag)} OR owner = ${houseId})` : sql`TRUE`),
  hears: (row, joins) =>
    `SELECT 0 AS heard FROM (SELECT 0) ${joins} WHERE ${flag ? `${row}."${flag}" OR ${row}.owner = 0` : 'TRUE'}`,
})

/** What each person says once of a record that he sees: a vote, a like, a rating, an installation. Figures count the rows. */
export function votes<T extends number | boolean>(kind: string, subject: string, value: Field<T>) {
  const all = records(kind, { recordId: id.about(subject), value }, { unique: ['recordId'], shared: { maker: [] } })
  const by = (user: Owner, recordId: number) => all.first(user, sql`recordId = ${recordId}`)
  return {
    /** In place of what he said before. */
    say(user: Owner, recordId: number, value: T) {
      all.checkPlace(user, { recordId })
      const before = by(user, recordId)
      if (before) all.update(user, before.id, { value } as object)
      else all.create(user, { recordId, value } as object)
    },
    takeBack(user: Owner, recordId: number) {
      const before = by(user, recordId)
      if (before) all.remove(user, before.id)
    },
    /** `mine` is what this user said; flags count as 1 and 0. */
    figures: ({ db, id: user }: Owner, recordId: number) =>
      db.get<{ count: number; sum: number; mean: number; mine: number | null }>(
        sql`SELECT count(*) AS count, total(value) AS sum, coalesce(avg(value), 0) AS mean,
          max(CASE WHEN owner = ${user} THEN value END) AS mine FROM ${nameOf(kind)} WHERE recordId = ${recordId}`,
      )!,
  }
}
