import { anything, text } from './fields'
import type { Owner } from './owner'
import { records } from './records'

/** What was answered to the writes that carry an id of their own: the same write may come again. */
export const answers = records(
  'answer',
  { changeId: text(200), data: anything(Infinity) },
  { unique: ['changeId'], days: 60 },
)

/** Runs a write, or answers what it answered when it first succeeded. */
export function once(owner: Owner, changeId: string, write: () => unknown) {
  const known = answers.first(owner, { changeId })
  if (known) return known.data
  const data = write()
  answers.create(owner, { changeId, data })
  return data
}
