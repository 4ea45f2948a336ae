// What reminds people by itself: each feature declares in its own module when it does.

import type { ReminderKind } from '#core/notification'
import type { Due, Span } from '#core/reminder'
import type { ReminderConfig } from '#core/setting'
import { localTime } from '#core/zone'
import type { Owner } from './owner'

/** So many are kept of all: nobody scrolls further. */
export const mostNotices = 500

type WhatIsDue = (user: Owner, span: Span, config: ReminderConfig) => readonly Due[]
export const reminders = new Map<ReminderKind, WhatIsDue>()

/**
 * Declares what a kind has to say in a span of time. It is asked each minute and may answer more than is due: what lies
 * outside the span is passed over.
 */
export const reminds = (kind: ReminderKind, due: WhatIsDue) => void reminders.set(kind, due)

/** Now, also for what was written earlier, without a network: whoever looked meanwhile couldn't know of it. */
export const heardAt = ({ device, at, zone }: Owner) => localTime(device?.at ?? at, zone)
