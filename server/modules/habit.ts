import { verdict } from '#core/change'
import { type Day, mondayOf } from '#core/date'
import { checkInFigures, habitReminder, habitTexts, keptDays, ticksAWeek } from '#core/habit'
import { habitDashboard } from '#core/habit-dashboard'
import { dueWithin, habitReminders } from '#core/reminder'
import { sql } from '../database'
import { day, flag, id, limited, oneOf, text, time, whole, within } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { title, description } = habitTexts

export const habits = records(
  'habit',
  {
    title: limited(title).required,
    description: limited(description),
    category: oneOf('other', 'health', 'study', 'work', 'exercise', 'reading', 'life').named('分类'),
    icon: text(500).named('图标'),
    color: text(20).named('颜色'),
    frequency: within(1, 6).named('频率'),
    targetDays: within(1, 100_000).or(30).named('目标天数'),
    startDate: day.named('开始日期'),
    endDate: day.named('结束日期'),
    triggerType: within(1, 4).named('触发类型'),
    triggerConfig: text(500).named('触发设置').withIds,
    status: oneOf('active', 'paused', 'archived').named('状态'),
    sortOrder: whole,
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
    habitId: id.partOf('habit'),
    day: day.named('日期').required,
    remark: text(500).named('备注').byHand,
    mood: within(1, 7).or(null).named('心情'),
    /** When it last was, in milliseconds. */
    tickedAt: whole.locked,
  },
  {
    offline: true,
    one: ['habitId', 'day'],
    derive: (_user, now, before) => ({ habitId: (before ?? now).habitId, day: (before ?? now).day }),
  },
)
function tick(user: Owner, checkIn: Parameters<typeof checkIns.device.create>[1]) {
  const id = checkIns.device.create(user, checkIn)
  checkIns.update(user, id, { tickedAt: Math.max(user.at, checkIns.get(user, id).tickedAt) })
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
    const enough = ticksAWeek(active.find(habit => habit.id === id)?.frequency ?? 0)
    const ofWeek = checkIns.find(user, sql`habitId = ${id} AND day BETWEEN ${mondayOf(user.today)} AND ${user.today}`)
    return !(enough && ofWeek.length >= enough) && ofWeek.every(({ day }) => day !== user.today)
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
