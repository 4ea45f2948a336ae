// What becomes of what several people share when one of them closes his account: each feature declares it in its own module.
import type { Owner } from './owner'

type Work = (user: Owner) => Iterable<() => void>
const works = new Map<string, Work>()

/** Declares what a feature does before the user's records go, in pieces that are a transaction each. */
export const leaves = (feature: string, work: Work) => void works.set(feature, work)

export function* takeLeave(user: Owner) {
  for (const work of works.values()) yield* work(user)
}
