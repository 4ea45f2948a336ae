/*
 * Makes plans that start from 2020 to 2028, always before their end in 2035.
 */
import type { LivedKind } from '../chance'

export default {
  texts: ['label', 'remark'],
  sees: ['startYear', 'endYear'],
  made: ({ pick }) => ({ startYear: 2020 + pick(9), endYear: 2035 }),
} satisfies LivedKind
