// What the server does by itself, whoever is there: each feature declares it in its own module.
import type { Owner } from './owner'
import { report } from './troubles'
import type { Turns } from './turns'

type Work = (house: Owner) => Iterable<() => void>
const works = new Map<string, Work>()

/** Declares what is looked for each minute; what it gives are pieces of work, each done in a transaction of its own. */
export const due = (name: string, work: Work) => void works.set(name, work)

/** Others wait for one piece at most, and one that fails stops no other. */
export async function doDue(turns: Turns, house: Owner) {
  const { db } = house
  for (const [name, work] of works)
    try {
      for (const piece of db.isOpen ? work(house) : [])
        await turns
          .take(works, () => db.isOpen && db.transaction(piece))
          .catch(error => report(error, db.dataDir, name))
    } catch (error) {
      report(error, db.dataDir, name)
    }
}
