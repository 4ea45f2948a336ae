// What becomes of what several people share when one of them closes his account: each feature declares it in its own module.
import type { Owner } from './owner'

const all = new Map<string, (user: Owner) => void>()

/** Declares what a feature does before the user's records go. */
export const leaves = (feature: string, what: (user: Owner) => void) => void all.set(feature, what)

export const takeLeave = (user: Owner) => all.forEach(what => what(user))
