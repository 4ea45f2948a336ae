import { sql } from '../database'

/** Of the offers in a table, those that the shop hasn't ended. Older ones say nothing of that. */
export const isOffered = sql`isEnded IS NOT TRUE`
