/*
 * Makes plans of type 'week', and hands the whole plan to the toggle, not its id.
 */
import type { LivedKind } from '../chance'

export default {
  texts: ['title', 'remark'],
  sees: ['completed'],
  made: () => ({ type: 'week' }),
  taps: ({ store }, plan) => store('plan').toggle!(plan),
} satisfies LivedKind
