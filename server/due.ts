// What the server does by itself, whoever is there: each feature declares it in its own module.
import { whenFree } from './database'
import type { Owner } from './owner'
import { report } from './troubles'
import type { Turns } from './turns'

/** `again` has it looked for at a moment before the minute is over. */
type Work = (house: Owner, again: (at: number) => void) => Iterable<() => void>
const minute = 60_000
const works = new Map<string, Work>()

/** Declares what is looked for each minute; what it gives are pieces of work, each done in a transaction of its own. */
export const due = (name: string, work: Work) => void works.set(name, work)

/** Others wait for one piece at most, and one that fails stops no other. Answers when to look again. */
export async function doDue(turns: Turns, house: Owner) {
  const { db } = house
  let next = house.at + minute
  const again = (at: number) => void (next = Math.min(next, at))
  for (const [name, work] of works)
    try {
      for (const piece of db.isOpen ? work(house, again) : []) {
        const inTurn = () => turns.take(works, () => db.isOpen && db.transaction(piece))
        await whenFree(inTurn).catch(error => report(error, db.dataDir, name)) // the shop's own program may be writing
      }
    } catch (error) {
      report(error, db.dataDir, name)
    }
  return next
}
