import type { Id } from '#core/value'
import { text } from './fields'
import type { AnyRecords } from './kinds'
import type { Owner } from './owner'
import { records } from './records'

const made = records('first', { what: text(50) }, { unique: ['what'], isNote: true })

/** Whether a user has found the first records of a kind. */
export const wasMade = (user: Owner, what: string) => made.first(user, { what }) !== undefined

/**
 * Makes what a new user finds of a kind, when he first looks for it; answers whether that was now. What he deletes of it
 * stays deleted. Devices know these records by the same ids: whoever makes one without a network means this one.
 */
export function makeOnce(user: Owner, kind: AnyRecords, records: readonly { id: Id }[]) {
  if (wasMade(user, kind.kind)) return false
  made.create(user, { what: kind.kind })
  for (const { id: tempId, ...record } of [...records].reverse())
    kind.create(user, kind.sent.read({ ...record, tempId }, user.zone))
  return true
}
