// What everybody sees, and what people say of it. What groups share stands in groups.
import { sql } from './database'
import { type Field, id, text } from './fields'
import { figureOf } from './figures'
import type { Audience } from './kinds'
import { houseId, type Owner } from './owner'
import { records } from './records'
import { refuse } from './refusal'
import { quoted } from './rows'

/** What whoever runs the server has taken out of public view. It stays its maker's, and is shown to nobody else again. */
export const withdrawn = records('withdrawn', { kind: text(50), recordId: id }, { isNote: true, index: ['recordId'] })

/** Everybody who is signed in; with the name of a flag only what says so, and what belongs to the house. */
export const everybody = (flag = ''): Audience => ({
  isPublic: true,
  ...(flag && { flag }),
  allowedMarks(owner, now, before, kind, isAsked) {
    if (!now[flag] || before?.[flag] || !withdrawn.first(owner, { kind, recordId: Number(now.id ?? 0) })) return {}
    return isAsked ? refuse('管理员已停止公开它，请联系管理员') : { [flag]: false }
  },
  sees: () => (flag ? sql`(${quoted(flag)} = 1 OR owner = ${houseId})` : sql`TRUE`),
  hears: (row, joins) =>
    `SELECT 0 AS heard FROM (SELECT 0) ${joins} WHERE ${flag ? `${row}."${flag}" OR ${row}.owner = 0` : 'TRUE'}`,
})

/** What each person says once of a record that he sees: a vote, a like, a rating, an installation. Figures count the rows. */
export function votes<T extends number | boolean>(kind: string, subject: string, value: Field<T>) {
  const all = records(
    kind,
    { recordId: id.about(subject), value },
    { backup: false, unique: ['recordId'], counted: { by: 'recordId', sums: ['value'] }, shared: { maker: [] } },
  )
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
    figures(user: Owner, recordId: number) {
      const [count, sum] = [figureOf(user, kind, recordId), figureOf(user, kind, recordId, 'value')]
      const mine = by(user, recordId)
      return { count, sum, mean: count && sum / count, mine: mine ? Number(mine.value) : null }
    },
  }
}
