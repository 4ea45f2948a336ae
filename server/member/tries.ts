import { sql } from '../database'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { Refusal } from '../refusal'

const hour = 3_600_000

const tries = records('try', { subject: text(100), count: whole, since: whole }, { unique: ['subject'], days: 2 })

/**
 * Counts a try before its outcome is known, so that many at once are counted too; refuses when there were `most` within
 * an hour. Gives back how to take it off again.
 */
export function countTry(house: Owner, subject: string, most: number, advice = '请一小时后再试') {
  const known = tries.first(house, { subject })
  const current = known && house.at - known.since < hour ? known : { count: 0, since: house.at }
  if (current.count >= most) throw new Refusal(`尝试次数过多，${advice}`, 429)
  const counted = { count: current.count + 1, since: current.since }
  const id = known?.id ?? tries.create(house, { subject, ...counted })
  if (known) tries.update(house, id, counted)
  return () => void tries.update(house, id, { count: Math.max(0, tries.get(house, id).count - 1) })
}

/** What was tried with a number. */
export const forgetTries = ({ db, id }: Owner, mobile: string) =>
  db.run(sql`DELETE FROM try WHERE owner = ${id} AND instr(subject, ${` ${mobile}`})`)

interface Caller {
  house: Owner
  address: string
  settings: { tries: number }
}

/**
 * Whatever a stranger could do often to get in somewhere, or to keep the server busy with passwords. It counts on his
 * address or, once the user has signed in there, on his own device.
 */
export const countFrom = ({ house, address, settings }: Caller, ownDevice = '', advice?: string) =>
  countTry(house, `from ${ownDevice || address}`, settings.tries, advice)
