import { sql } from './database'
import { anything, text } from './fields'
import type { Owner } from './owner'
import { records } from './records'

/** What was answered to the writes that carry an id of their own: the same write may come again. */
const answers = records(
  'answer',
  { changeId: text(200), call: text(200), data: anything(Infinity), sealed: text(Infinity) },
  { index: ['changeId'], days: 60, isNote: true, steps: [db => db.run(sql`UPDATE answer SET call = ''`)] },
)

/**
 * The answer to this call when it first succeeded. Not by its body: that may name a record otherwise by now. What an
 * older server kept doesn't say its call.
 */
export function known(owner: Owner, call: string, changeId: string): { data: unknown } | undefined {
  const answer = answers.first(owner, { changeId, call: [call, ''] })
  return answer?.sealed ? { data: owner.db.vault.open(answer.sealed) } : answer
}

/** What was answered to those of these writes that were taken: whoever heard nothing asks. */
export const outcomesOf = (owner: Owner, changeIds: string[]) =>
  Object.fromEntries(
    answers
      .find(owner, { changeId: changeIds })
      .map(({ changeId, data, sealed }) => [changeId, sealed ? owner.db.vault.open(sealed) : data]),
  )

/**
 * Runs a write, or answers what it answered when it first succeeded. Nothing is kept of what wrote nothing, neither here nor
 * before.
 */
export function answerOnce<T>(owner: Owner, call: string, changeId: string, write: () => T, hasWritten: boolean): T {
  const before = known(owner, call, changeId)
  if (before) return before.data as T
  const { rowsWritten, vault } = owner.db
  const { used } = vault
  const data = write()
  // what came of encrypted records may tell of them
  const answer = vault.used > used ? { sealed: vault.seal(data ?? null) } : { data }
  if (hasWritten || owner.db.rowsWritten > rowsWritten) answers.create(owner, { changeId, call, ...answer })
  return data
}

/** A write that takes a while, and comes again meanwhile, waits for what becomes of itself. */
export function waiting() {
  const underway = new Map<string, Promise<unknown>>()
  return async <T>(write: string, work: () => Promise<T>) => {
    while (underway.has(write)) await underway.get(write)
    const done = work()
    underway.set(write, Promise.allSettled([done]))
    return done.finally(() => underway.delete(write))
  }
}
