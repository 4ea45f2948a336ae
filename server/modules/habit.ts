import { verdict } from '#core/change'
import { type Day, mondayOf } from '#core/date'
import { checkInFields, checkInFigures, habitFields, habitReminder, isWeekDone, keptDays } from '#core/habit'
import { habitDashboard } from '#core/habit-dashboard'
import { dueWithin, habitReminders } from '#core/reminder'
import { sql } from '../database'
import { day, flag, id, time, whole } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { reminds } from '../reminders'
import { routes } from '../routes'

export const habits = records(
  'habit',
  {
    ...habitFields,
    /** By these the habit reminds. */
    reminderTime: time.locked,
    reminderEnabled: flag.locked,
  },
  {
    offline: true,
    most: 1000,
    derive: (_user, now) => habitReminder(now),
    tells: (user, habit) => checkInFigures(daysOf(user, habit.id), user.today, habit.frequency),
  },
)

/** A day has one. It stays with its habit and its day. */
export const checkIns = records(
  'habitCheckIn',
  {
    ...checkInFields,
    /** When it last was, in milliseconds. */
    tickedAt: whole.locked,
  },
  {
    offline: true,
    derive: (_user, now, before) => ({ habitId: (before ?? now).habitId, day: (before ?? now).day }),
  },
)
function tick(user: Owner, checkIn: Parameters<typeof checkIns.device.create>[1]) {
  const id = checkIns.device.create(user, checkIn)
  const made = checkIns.first(user, { id }) // it may lie in the trash with its habit
  if (made) checkIns.update(user, id, { tickedAt: Math.max(user.at, made.tickedAt) })
  return id
}

const daysOf = (user: Owner, habitId: number): Day[] => keptDays(habitId, checkIns.find(user, { habitId }))
const withFigures = (user: Owner, id: number) => {
  const habit = habits.device.get(user, id)
  return { ...habit, ...checkInFigures(daysOf(user, id), user.today, habit.frequency) }
}

/** Unless it is ticked already, be it today or often enough this week. */
reminds('HABIT', (user, span) => {
  const active = habits.find(user, { status: 'active', reminderEnabled: true })
  return dueWithin(habitReminders(active, user.today), span).filter(({ id }) => {
    const { frequency = 0 } = active.find(habit => habit.id === id) ?? {}
    const ofWeek = checkIns.find(user, sql`habitId = ${id} AND day BETWEEN ${mondayOf(user.today)} AND ${user.today}`)
    const days = ofWeek.map(({ day }) => day)
    return !days.includes(user.today) && !isWeekDone(frequency, days, user.today)
  })
})

/** One that was made by mistake, as long as its day lasts. It doesn't go to the trash. */
function takeBack(user: Owner, checkIn: ReturnType<typeof checkIns.get>) {
  if (checkIn.day !== user.today) refuse('只能取消当天的打卡')
  // taken back and ticked again in a tunnel: the two may come the other way round
  if (checkIn.tickedAt > user.at) refuse('之后又打了卡，已为你保留', verdict.unread)
  checkIns.removeForGood(user, checkIn.id)
  return true
}

const ofDay = { habitId: id, date: day.named('日期') }

export default routes('/tallora/plugin/habit', habits.crud, routes('/checkin', checkIns.crud), {
  'GET /checkins': { query: { id }, run: ({ user, query }) => daysOf(user, habits.device.get(user, query.id).id) },
  'GET /stats': {
    query: { id },
    run: ({ user, query }) =>
      query.id
        ? withFigures(user, query.id)
        : summary(
            () => checkIns.each(user),
            ({ habitId, day, mood }) => ({ habitId, day, mood }),
            all => habitDashboard(habits.find(user), all, user.today),
          ),
  },
  'POST /checkin': {
    body: { ...ofDay, remark: checkIns.fields.remark, mood: checkIns.fields.mood },
    run: ({ user, body: { habitId, date, ...about } }) => {
      tick(user, { habitId, day: date ?? user.today, ...about })
      return withFigures(user, habitId)
    },
  },
  'POST /checkin/cancel': {
    body: ofDay,
    run: ({ user, body: { habitId, date } }) => {
      const checkIn = checkIns.first(user, { habitId, day: date ?? user.today })
      if (checkIn) takeBack(user, checkIn)
      return withFigures(user, habitId)
    },
  },
  'POST /checkin/create': { body: checkIns.sent, run: ({ user, body }) => tick(user, body) },
  'DELETE /checkin/delete': {
    query: { id },
    run: ({ user, query }) => takeBack(user, checkIns.device.get(user, query.id)),
  },
})
