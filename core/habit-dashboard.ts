// What all habits together say.
import { addDays, type Day, daysBetween, mondayOf } from './date'
import { checkInFigures, goesOn, type Habit, type HabitCheckIn, keptDays, streakUnit, ticksAWeek } from './habit'
import { groupBy, type Id } from './value'

export interface HabitDashboardStats {
  totalHabits: number
  activeHabits: number
  todayCompletions: number
  /** Percent, with one decimal. */
  weekCompletionRate: number
  weekCompletions: number
  monthCompletions: number
  totalCompletions: number
  /** Of this week's days, Monday to Sunday. */
  dailyCompletions: number[]
  /** `streak` is in words: "8 周" where it counts weeks. */
  topStreakHabit: { habitId: Id; title: string; streakDays: number; streak: string } | null
  /** Of the check-ins that came with a mood, 1 to 7. */
  moodSummary: { averageMood: number; mostCommonMood: number; totalMoodRecords: number } | null
}

export const habitMoods = [
  { face: '😢', text: '很糟糕' },
  { face: '😟', text: '不太好' },
  { face: '😕', text: '有点差' },
  { face: '😐', text: '一般' },
  { face: '🙂', text: '还不错' },
  { face: '😊', text: '很好' },
  { face: '😄', text: '非常好' },
]
export const habitMood = (mood: number) => habitMoods[Math.round(mood) - 1] ?? { face: '😐', text: '一般' }

/** What counts of a habit. */
type Counted = Pick<Habit, 'id' | 'title' | 'status' | 'frequency'> & { startDate: Day | null; endDate: Day | null }

/** How it was kept: all days, and how many in a row until today. */
type Kept = Pick<Habit, 'checkInDates' | 'currentStreak'>

/** How many check-ins the week has asked for until today: one a day, or one to three a week. */
function dueThisWeek({ frequency, startDate, endDate }: Counted, today: Day) {
  const monday = mondayOf(today)
  const first = startDate && startDate > monday ? startDate : monday
  const last = endDate && endDate < today ? endDate : today
  return Math.min(Math.max(0, daysBetween(first, last) + 1), ticksAWeek(frequency) || 7)
}

function summaryOf(moods: readonly number[]) {
  if (!moods.length) return null
  const [most] = groupBy(moods, mood => mood).sort(([, some], [, others]) => others.length - some.length)
  const average = moods.reduce((sum, mood) => sum + mood, 0) / moods.length
  return {
    averageMood: Math.round(average * 10) / 10,
    mostCommonMood: most![0],
    totalMoodRecords: moods.length,
  }
}

/** Of all habits the one that was kept for the most days on end. */
function topStreak(habits: readonly (Counted & Kept)[]) {
  const streaks = habits.map(({ id, title, currentStreak, frequency }) => {
    const unit = streakUnit({ frequency })
    return {
      habitId: id,
      title,
      streakDays: currentStreak * unit.days,
      streak: `${currentStreak} ${unit.name}`,
    }
  })
  const longest = streaks.reduce((top, each) => (each.streakDays > top.streakDays ? each : top), streaks[0]!)
  return longest?.streakDays ? longest : null
}

export function habitDashboard(
  all: readonly Counted[],
  checkIns: readonly (Pick<HabitCheckIn, 'habitId' | 'day'> & { mood?: number | null })[],
  today: Day,
): HabitDashboardStats {
  const ofHabits = new Map(groupBy(checkIns, ({ habitId }) => String(habitId)))
  const habits = all.map(habit => {
    const checkInDates = keptDays(habit.id, ofHabits.get(String(habit.id)) ?? [])
    return { ...habit, ...checkInFigures(checkInDates, today, habit.frequency), checkInDates }
  })
  const moods = checkIns.flatMap(({ mood }) => mood || [])
  return dashboardOf(habits, moods, today)
}

/** The same, where it is known how each habit was kept: years of check-ins take a while to sort out. */
export function dashboardOf(
  habits: readonly (Counted & Kept)[],
  moods: readonly number[],
  today: Day,
): HabitDashboardStats {
  const monday = mondayOf(today)
  const firstOfMonth = `${today.slice(0, 7)}-01`
  const allDays = habits.flatMap(habit => habit.checkInDates)
  const recent = allDays.filter(day => day >= monday || day >= firstOfMonth)
  const since = (first: Day, days = recent) => days.filter(day => day >= first).length
  const active = habits.filter(({ status }) => status === 'active')
  const kept = active.map(({ checkInDates }) => since(monday, checkInDates))
  // whoever goes on with one whose time is over has kept all that it asks for
  const due = active.map((habit, i) => dueThisWeek(habit, today) || kept[i]!)
  const done = due.map((days, i) => Math.min(days, kept[i]!))
  const sum = (numbers: number[]) => numbers.reduce((all, number) => all + number, 0)
  return {
    totalHabits: habits.length,
    activeHabits: active.filter(habit => goesOn(habit, today)).length,
    todayCompletions: since(today),
    weekCompletionRate: sum(due) ? Math.round((sum(done) / sum(due)) * 1000) / 10 : 0,
    weekCompletions: since(monday),
    monthCompletions: since(firstOfMonth),
    totalCompletions: allDays.length,
    dailyCompletions: Array.from({ length: 7 }, (_, i) => since(addDays(monday, i)) - since(addDays(monday, i + 1))),
    topStreakHabit: topStreak(habits),
    moodSummary: summaryOf(moods),
  }
}
