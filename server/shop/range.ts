// Histories are asked for by days, which are those of whoever asks.
import { type Sql, sql } from '../database'
import { dateTime } from '../fields'
import { instantOf, type Owner } from '../owner'

/** The first and the last second. */
export const range = { 'createTime[0]': dateTime, 'createTime[1]': dateTime }
type Moment = string | null

export function createdBetween(
  { zone }: Owner,
  from: Moment | undefined,
  to: Moment | undefined,
  column = sql`createTime`,
): Sql {
  const start = from ? instantOf(from, zone) : 0
  const end = to ? instantOf(to, zone) + 1000 : Number.MAX_SAFE_INTEGER
  return sql`${column} >= ${start} AND ${column} < ${end}`
}
