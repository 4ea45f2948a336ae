// What many focus sessions together say.
import { addDays, type Day, dayInWords, mondayOf } from './date'
import { type FocusSession, focusLook, focusStatus } from './focus'
import { paddedDate, weekdayTitle } from './month'
import { compareTexts, groupBy, type Id } from './value'

type Session = Pick<FocusSession, 'status' | 'mode' | 'actualDuration' | 'taskId' | 'taskTitle'> & {
  startTime: string | null
}

/**
 * Cut from the text, so no time zone shifts it. A session that hasn't begun gives '', which equals
 * no real day and sorts before all of them.
 */
const dayOf = ({ startTime }: Session): Day => (startTime ?? '').slice(0, 10)
const isCompleted = ({ status }: Session) => status === focusStatus.completed
/** Rests are timed too, but nobody focuses in them. */
const isFocus = ({ mode }: Session) => mode !== 'shortBreak' && mode !== 'longBreak'
const minutesOf = (sessions: readonly Session[]) => sessions.reduce((sum, each) => sum + each.actualDuration, 0)

/**
 * Completed rests count towards `sessionCount` but not towards the times or the average. The
 * average runs over the focus of all days: 126 minutes in 4 sessions are 31.5, rounded to 32.
 * Without any focus it is 0 instead of NaN.
 */
export function focusFigures(sessions: readonly Session[], today: Day) {
  const completed = sessions.filter(isCompleted)
  const focused = completed.filter(isFocus)
  const totalFocusTime = minutesOf(focused)
  return {
    totalFocusTime,
    todayFocusTime: minutesOf(focused.filter(each => dayOf(each) === today)),
    sessionCount: completed.filter(each => dayOf(each) === today).length,
    averageSessionDuration: focused.length ? Math.round(totalFocusTime / focused.length) : 0,
  }
}

/** Minutes of focus on each day of this week. */
export function focusWeek(sessions: readonly Session[], today: Day) {
  const focused = sessions.filter(each => isCompleted(each) && isFocus(each))
  // Index 0 is Monday. A day without focus keeps its place with 0, so there are seven entries
  // whatever was done.
  return Array.from({ length: 7 }, (_, i) => {
    const day = addDays(mondayOf(today), i)
    return { label: weekdayTitle(day), value: minutesOf(focused.filter(each => dayOf(each) === day)) }
  })
}

export function focusByMode(sessions: readonly Session[]) {
  const completed = sessions.filter(isCompleted)
  // The share is one of sessions, not of minutes: 3 of 5 completed ones are 60 percent, however
  // short they were.
  return groupBy(completed, ({ mode }) => mode)
    .map(([mode, group]) => ({
      mode,
      ...focusLook(mode),
      count: group.length,
      minutes: minutesOf(group),
      /** percent */
      share: (group.length / completed.length) * 100,
    }))
    .sort((a, b) => b.count - a.count)
}

/** The five tasks that most time went into. */
export function focusByTask(sessions: readonly Session[]) {
  const ofTasks = sessions.filter(each => isCompleted(each) && each.taskId)
  // Ids may be numbers or texts; `String` puts 1 and '1' into one group. The first session of a
  // group lends its title to the whole.
  return groupBy(ofTasks, ({ taskId }) => String(taskId))
    .map(([taskId, group]) => ({
      taskId: taskId as Id,
      title: group[0]?.taskTitle || '未命名任务',
      count: group.length,
      minutes: minutesOf(group),
    }))
    .sort((a, b) => b.minutes - a.minutes)
    .slice(0, 5)
}

export const focusPeriods = ['全部', '今天', '本周', '本月'] as const
export type FocusPeriod = (typeof focusPeriods)[number]
/**
 * Days compare as text, and '' is less than any of them, so 全部 passes the same `>=` as the other
 * periods.
 */
const firstDay = (period: FocusPeriod, today: Day): Day =>
  ({ 全部: '', 今天: today, 本周: mondayOf(today), 本月: `${today.slice(0, 7)}-01` })[period]

const lengthText = (minutes: number) =>
  minutes < 60 ? `${minutes}分钟` : `${Math.floor(minutes / 60)}小时${minutes % 60}分钟`

/** Sessions that have begun, by day, the newest first. */
export function focusHistory<S extends Session>(
  sessions: readonly S[],
  { period, status, today }: { period: FocusPeriod; status: number | undefined; today: Day },
) {
  const first = firstDay(period, today)
  // `filter` has already made a new array, so `sort` leaves the caller's as it is. It must run
  // before `groupBy`, since the order of the days follows from it.
  const shown = sessions
    .filter(each => each.startTime && dayOf(each) >= first && (period !== '今天' || dayOf(each) === today))
    .filter(each => status === undefined || each.status === status)
    .sort((a, b) => compareTexts(b.startTime ?? '', a.startTime ?? ''))
  return groupBy(shown, dayOf).map(([day, group]) => {
    // Rests stay in `sessions` but add nothing to the summary. Cancelled focus does, unless a
    // status was asked for.
    const focused = group.filter(isFocus)
    return {
      day,
      title: dayInWords(day, today, () => paddedDate(day)),
      summary: `${focused.length}次专注 · ${lengthText(minutesOf(focused))}`,
      sessions: group,
    }
  })
}
