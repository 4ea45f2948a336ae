// What the server does by itself, whoever is there: each feature declares it in its own module.
import { whenFree } from './database'
import type { Owner } from './owner'
import { report } from './troubles'
import type { Turns } from './turns'

/** `again` has it looked for at a moment before the minute is over. */
type Work = (house: Owner, again: (at: number) => void) => Iterable<Piece | Promise<Piece>>
type Piece = () => void
const minute = 60_000
const works = new Map<string, Work>()

/**
 * Declares what is looked for each minute; what it gives are pieces of work, each done in a transaction of its own, once a
 * `survey` has told what there is to do.
 */
export const due = (name: string, work: Work) => void works.set(name, work)

/** Others wait for one piece at most, and one that fails stops no other. Answers when to look again. */
export async function doDue(turns: Turns, house: Owner) {
  const { db } = house
  let next = house.at + minute
  const again = (at: number) => void (next = Math.min(next, at))
  async function take(found: Piece | Promise<Piece>) {
    const piece = await found
    // the shop's own program may be writing
    await whenFree(() => turns.take(works, () => db.isOpen && db.transaction(piece)))
  }
  for (const [name, work] of works)
    try {
      for (const found of db.isOpen ? work(house, again) : []) {
        await take(found).catch(error => report(error, db.dataDir, name))
        if (!db.isOpen) break
      }
    } catch (error) {
      report(error, db.dataDir, name)
    }
  // as after each call, or the database's log would grow as long as nobody calls
  if (db.isOpen) await db.saved().catch(error => db.isOpen && report(error, db.dataDir))
  return next
}
