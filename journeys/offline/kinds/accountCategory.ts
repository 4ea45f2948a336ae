/*
 * Describes account categories by two texts and their type, without taps.
 */
import type { LivedKind } from '../chance'

export default {
  texts: ['name', 'remark'],
  sees: ['type'],
} satisfies LivedKind
