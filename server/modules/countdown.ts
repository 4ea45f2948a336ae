/*
 * Keeps a user's countdowns behind the common record routes and derives anniversary reminders from
 * them.
 */
import { countdownFields } from '#core/countdown'
import { anniversaryReminders, anniversaryTime, daysAt } from '#core/reminder'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

const countdowns = records('countdown', countdownFields, { offline: true, most: 1000 })

reminds('ANNIVERSARY', (user, span) => {
  const days = daysAt(anniversaryTime, span)
  // Without a reminder time in the span, the records needn't be read.
  const all = days.length ? countdowns.find(user) : []
  return days.flatMap(day => anniversaryReminders(all, day))
})

export default routes('/tallora/countdown', countdowns.crud)
