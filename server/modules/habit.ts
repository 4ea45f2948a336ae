import type { Day } from '#core/date'
import { checkInFigures, habitReminder, habitTexts } from '#core/habit'
import { habitDashboard } from '#core/habit-dashboard'
import { dueWithin, habitReminders } from '#core/reminder'
import { sql } from '../database'
import { day, flag, id, limited, oneOf, text, time, whole, within } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { title, description } = habitTexts

const habits = records(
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
    triggerConfig: text(500).named('触发设置'),
    status: oneOf('active', 'paused', 'archived').named('状态'),
    sortOrder: whole,
    /** By these the habit reminds. */
    reminderTime: time.locked,
    reminderEnabled: flag.locked,
  },
  { derive: (_user, now) => habitReminder(now) },
)

const checkIns = records('habitCheckIn', {
  habitId: id.partOf(habits),
  day: day.named('日期'),
  remark: text(500).named('备注'),
  mood: within(1, 7).or(null).named('心情'),
})

/** Unless it is ticked already. */
reminds('HABIT', (user, span) =>
  dueWithin(habitReminders(habits.find(user, { status: 'active', reminderEnabled: true }), user.today), span).filter(
    ({ id }) => !checkIns.first(user, { habitId: Number(id), day: user.today }),
  ),
)

/** All days on which a habit was kept, the first one first. */
const daysOf = (user: Owner, habitId: number) =>
  user.db
    .all<{ day: Day }>(sql`SELECT day FROM habitCheckIn WHERE owner = ${user.id} AND habitId = ${habitId} ORDER BY day`)
    .map(({ day }) => day)

type Habit = ReturnType<typeof habits.get>
const withFigures = (user: Owner, habit: Habit) => ({
  ...habit,
  ...checkInFigures(daysOf(user, habit.id), user.today),
})

function dashboard(user: Owner) {
  const all = habits.find(user).map(habit => ({ ...habit, days: daysOf(user, habit.id) }))
  const moods = user.db.all<{ mood: number }>(
    sql`SELECT mood FROM habitCheckIn WHERE owner = ${user.id} AND mood IS NOT NULL`,
  )
  return habitDashboard(
    all,
    moods.map(({ mood }) => mood),
    user.today,
  )
}

export default routes('/tallora/plugin/habit', habits.writes, {
  'GET /list': {
    query: habits.asked,
    run: ({ user, query }) => {
      const tell = (habit: Habit) => withFigures(user, habit)
      if (!query.pageNo) return habits.find(user).map(tell)
      const { list, total } = habits.page(user, query)
      return { list: list.map(tell), total }
    },
  },
  'GET /detail': { query: { id }, run: ({ user, query }) => withFigures(user, habits.get(user, query.id)) },
  'GET /checkins': { query: { id }, run: ({ user, query }) => daysOf(user, habits.get(user, query.id).id) },
  'GET /stats': {
    query: { id },
    run: ({ user, query }) => (query.id ? withFigures(user, habits.get(user, query.id)) : dashboard(user)),
  },
  /** A day has one check-in: another one changes nothing, whichever device it comes from. */
  'POST /checkin': {
    body: { habitId: id, date: day.named('日期'), remark: checkIns.fields.remark, mood: checkIns.fields.mood },
    run: ({ user, body: { habitId, date, ...about } }) => {
      const habit = habits.get(user, habitId)
      const day = date ?? user.today
      if (!checkIns.first(user, { habitId, day })) checkIns.create(user, { habitId, day, ...about })
      return withFigures(user, habit)
    },
  },
})
