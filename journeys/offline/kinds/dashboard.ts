/*
 * Describes dashboards by their name alone, with nothing else to compare.
 */
import type { LivedKind } from '../chance'

export default {
  texts: ['name'],
  sees: [],
} satisfies LivedKind
