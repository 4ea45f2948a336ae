import { text } from './fields'
import type { Owner } from './owner'
import { records } from './records'

const made = records('first', { what: text(50) }, { unique: ['what'] })

/** Makes what a new user finds, when he first looks for it. What he deletes of it stays deleted. */
export function once(user: Owner, what: string, make: () => unknown) {
  if (made.first(user, { what })) return
  made.create(user, { what })
  make()
}
