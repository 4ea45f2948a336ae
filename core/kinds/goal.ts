/*
 * Declares goals, where `checkinRecords` counts as written by hand, not only tapped.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '目标',
  icon: 'goal',
  list: 'goals',
  trash: 4,
  byHand: ['checkinRecords'],
} satisfies DeclaredKind
