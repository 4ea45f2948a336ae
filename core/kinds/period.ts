/*
 * Declares periods, one for a `startDate`: making a second means the one that is there.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '生理期',
  counter: '次',
  icon: 'period',
  list: 'periods',
  newest: 'startDate',
  trash: 8,
  one: ['startDate'],
  byHand: ['symptoms'],
} satisfies DeclaredKind
