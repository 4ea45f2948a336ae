// What members have: the sum of what was booked for them, and nothing else. Rows are only added.
import { sql } from '../database'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { quoted } from '../rows'
import { type Readable, valued } from '../valued'

interface Entry {
  /** Fen or points; what goes out is below 0. */
  amount: number
  title: string
  /** What it is booked for: "refund 5". No member has two rows of one event. */
  event: string
  /** From when on it counts; until then it is frozen. Without it, it counts always: a clock may be put back. */
  countsFrom?: number
}
interface Debt extends Entry {
  /** It is taken though nothing may be left. */
  isDebt?: true
}

const fields = { amount: whole, title: text(100), event: text(100), countsFrom: whole }

function ledger<E extends Debt = Entry>(kind: string, tooLittle: string, how: { byOthers?: true } = {}) {
  const rows = valued(kind, fields, { unique: ['event'], ...how })
  const sum = ({ db, id }: Owner, when = sql`TRUE`) =>
    db.get<{ sum: number }>(
      sql`SELECT coalesce(sum(amount), 0) AS sum FROM ${quoted(kind)} WHERE owner = ${id} AND ${when}`,
    )!.sum
  const of = (member: Owner) => sum(member, sql`countsFrom <= ${member.at}`)

  return {
    rows: rows as Readable<typeof fields>,
    /** What comes together of some rows. */
    sum,
    /** What somebody has now. */
    of,
    frozen: (member: Owner) => sum(member, sql`countsFrom > ${member.at}`),
    book(member: Owner, { isDebt, countsFrom = 0, ...entry }: E) {
      const isTaken = entry.amount < 0 && !isDebt
      if (isTaken && of(member) + entry.amount < 0) refuse(tooLittle)
      return rows.add(member, { ...entry, countsFrom: isTaken ? 0 : countsFrom })
    },
  }
}

export const balance = ledger('balance', '余额不足')
export const points = ledger('point', '积分不足')
/** Refunds take their share back, also what was already withdrawn: this one alone may fall below 0. */
export const commission = ledger<Debt>('commission', '可用佣金不足', { byOthers: true })
