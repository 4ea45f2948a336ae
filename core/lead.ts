// A reminder is kept as its lead: it goes along wherever the day is moved to, on whichever device. Without a day it is kept
// as its moment.
import { addMinutes, type DateTime, minutesBetween } from './date'

interface Reminded {
  dueDate?: unknown
  reminderTime?: unknown
}
interface Kept {
  dueDate: DateTime | null
  reminderTime: DateTime | null
  /** Minutes. */
  reminderLead: number | null
}

/** At midnight nobody wishes to be reminded of a day. */
export const remindedFrom = (due: DateTime, isAllDay = due.slice(11, 16) === '00:00'): DateTime =>
  isAllDay ? `${due.slice(0, 10)}T09:00:00` : due

/** Nothing without a reminder, or without a day. */
export const leadOf = ({ dueDate, reminderTime }: Reminded): number | null =>
  dueDate && reminderTime ? Math.round(minutesBetween(String(reminderTime), remindedFrom(String(dueDate)))) : null

/** What a record keeps once it is written. Whoever told only the moment meant the lead that it has there. */
export function keptReminder(now: Kept, before?: Kept): Pick<Kept, 'reminderTime' | 'reminderLead'> {
  const { dueDate, reminderTime, reminderLead } = now
  if (!dueDate) return { reminderTime, reminderLead: null }
  const stays =
    before?.dueDate && reminderTime === before.reminderTime ? (before.reminderLead ?? leadOf(before)) : leadOf(now)
  const lead = reminderLead === (before?.reminderLead ?? null) ? stays : reminderLead
  return { reminderLead: lead, reminderTime: lead === null ? null : addMinutes(remindedFrom(dueDate), -lead) }
}
