/*
 * Pins what check-ins and dates say of a habit: its streaks, rates, state on a day, reminders and
 * share in the dashboard. The streak cases turn sign patterns into days and pass them on with a
 * fixed `today`. `habitOn` puts the figures on a habit, and `habitStats` counts those;
 * `habitDashboard` works them out itself from raw check-ins. The tables probe the edges: a today
 * still open, a week not yet full, a bound that falls on today.
 */
import { expect, test } from 'vitest'
import { addDays } from './date'
import {
  buildHabitPayload,
  checkInFigures,
  habitOn,
  habitReminder,
  habitState,
  habitStats,
  normalizeHabit,
} from './habit'
import { habitDashboard } from './habit-dashboard'

const today = '2027-03-10' // a Wednesday
/** 'xx.x' from today back: the first sign is today. */
const daysOf = (signs: string) => [...signs].flatMap((sign, i) => (sign === 'x' ? addDays(today, -i) : [])).reverse()

// The walk back covers at most the 365 days before today, and today adds one: 400 ticks give 366,
// or 365 while today is open. The longest streak has no such cap.
test.each([
  ['', 0, 0],
  ['x', 1, 1],
  ['.xxx', 3, 3],
  ['xx.xxx', 2, 3],
  ['..xx', 0, 2],
  ['x'.repeat(400), 366, 400],
  [`.${'x'.repeat(400)}`, 365, 400],
])('check-ins "%s" from today back: %i days in a row, %i at best', (signs, currentStreak, longestStreak) => {
  // `longestStreak` compares each day with the one before it, so the days have to ascend; `daysOf`
  // reverses its list for that.
  const days = daysOf(signs)
  const figures = checkInFigures(days, today, 1)
  expect(figures).toMatchObject({ currentStreak, longestStreak, completedDays: days.length })
  expect(figures.checkedInToday).toBe(signs.startsWith('x'))
})

// the days of three weeks, each from Monday on: the last one is today's
test.each([
  ['x.x.x.. xx....x xx', 2, 2],
  ['x.x.x.. xx....x xxx', 3, 3],
  ['xxxxxxx xx..... x', 0, 1],
  ['xxx.... ....... xxx', 1, 1],
])(
  'a habit of three days a week, kept on "%s": %i weeks in a row, %i at best',
  (weeks, currentStreak, longestStreak) => {
    // 22 February 2027 is a Monday, so sign j of week i falls on day 7 * i + j.
    const days = weeks
      .split(' ')
      .flatMap((week, i) => [...week].flatMap((sign, j) => (sign === 'x' ? addDays('2027-02-22', 7 * i + j) : [])))
    // Frequency 6 asks for three ticks a week. In the first row two weeks have three and the
    // current one has two: it adds nothing and breaks nothing, so 2.
    expect(checkInFigures(days, today, 6)).toMatchObject({ currentStreak, longestStreak })
  },
)

test('after midnight the tick of yesterday is yesterday’s, and the streak goes on', () => {
  const days = daysOf('xxx')
  const habit = habitOn(today, normalizeHabit(), days)
  const tomorrow = habitOn('2027-03-11', habit, days)
  expect(tomorrow).toMatchObject({ checkedInToday: false, currentStreak: 3 })
  expect(habitOn('2027-03-12', habit, days).currentStreak).toBe(0)
  // The paused copy carries the same ticks but isn't going on, so the rate is 1 of 1 or 0 of 1,
  // never a half.
  const rateOf = (each: typeof habit) => habitStats([each, { ...habit, status: 'paused' }], today).completionRate
  expect([habit, tomorrow].map(rateOf)).toEqual([100, 0])
})

test('a week that has its three days lowers no rate, and asks for nothing today', () => {
  const habit = normalizeHabit({ frequency: 6 })
  const week = ['2027-03-08', '2027-03-09', '2027-03-10'] // from Monday on
  const statsOn = (day: string, days: string[]) => habitStats([habitOn(day, habit, days)], day)
  expect(statsOn('2027-03-11', week)).toMatchObject({ completionRate: 100, openToday: 0 })
  expect(statsOn('2027-03-11', week.slice(1))).toMatchObject({ completionRate: 0, openToday: 1 })
  // On the next Monday the three ticks lie before `mondayOf(today)`, so the new week starts with
  // none.
  expect(statsOn('2027-03-15', week)).toMatchObject({ completionRate: 0, openToday: 1 })
})

test('a habit that is over or still to begin is none that goes on', () => {
  const spans = [['2027-03-01', '2027-03-09'], ['2027-03-11', ''], ['2027-03-10', '2027-03-10'], []]
  const habits = spans.map(([startDate, endDate]) => normalizeHabit({ startDate, endDate }))
  // Both bounds belong to the span: a habit that starts and ends today goes on, and a bound that
  // is left out sets no limit.
  expect(habits.map(habit => habitState(habit, today))).toEqual(['已结束', '未开始', '进行中', '进行中'])
  expect(habitStats(habits, today)).toMatchObject({ total: 4, active: 2 })
  expect(habitDashboard(habits, [], today).activeHabits).toBe(2)
})

test('a habit reads the same under both its vocabularies, and a form comes back as it was sent', () => {
  const other = { name: '晨跑', targetStreak: 0, totalCheckIns: 3, startDate: '2027-03-01T00:00:00' }
  // The target of 0 survives because the defaults use `??`; with `||` it would turn into 30.
  expect(normalizeHabit(other)).toMatchObject({
    ...{ title: '晨跑', targetDays: 0, completedDays: 3, startDate: '2027-03-01' },
    ...{ status: 'active', category: 'other', checkInDates: [], frequencyValue: 7 },
  })
  const form = {
    title: '读书',
    targetDays: 21,
    frequency: 4,
    color: '#10B981',
    startDate: '2027-03-01',
    triggerType: 2,
  }
  expect(buildHabitPayload({ ...form, targetDays: '21' })).toMatchObject({ ...form, endDate: null, triggerConfig: '' })
})

test.each([
  [1, '{"time":"06:30"}', '06:30:00'],
  [1, '{"time":"soon"}', null],
  [1, 'no JSON', null],
  [3, '{"time":"06:30"}', null],
])('trigger %i with %s reminds at %s', (triggerType, triggerConfig, reminderTime) => {
  // The reminder is on exactly when a time could be read, so a broken setting turns it off instead
  // of throwing.
  const reminder = { reminderTime, reminderEnabled: reminderTime !== null }
  expect(habitReminder({ triggerType, triggerConfig })).toEqual(reminder)
})

test('all habits together: this week from Monday on, and what of it was due', () => {
  const kept = (signs: string, more = {}) => ({
    ...{ id: signs, title: signs, status: 'active', frequency: 1, startDate: null, endDate: null },
    ...more,
  })
  const twiceAWeek = kept('.xxx', { frequency: 5 })
  const habits = [kept('xx.x'), twiceAWeek, kept('x', { startDate: today }), kept('xxxxx', { status: 'paused' })]
  const moods = [5, 6, 6]
  // `pop` deals out 6, 6 and 5, then 0. The dashboard drops the zeros, so the average is 17 / 3,
  // or 5.7.
  const checkIns = habits.flatMap(({ id }) => daysOf(id).map(day => ({ habitId: id, day, mood: moods.pop() ?? 0 })))
  // The paused habit counts in the completions but not in the rate, which is 5 of 6. Its five days
  // lose to one full week, since streaks are compared in days: 7 against 5.
  expect(habitDashboard(habits, checkIns, today)).toEqual({
    totalHabits: 4,
    activeHabits: 3,
    todayCompletions: 3,
    weekCompletionRate: 83.3, // 2 of 3, 2 of 2, 1 of 1
    weekCompletions: 8,
    monthCompletions: 12,
    totalCompletions: 12,
    dailyCompletions: [2, 3, 3, 0, 0, 0, 0],
    topStreakHabit: { habitId: '.xxx', title: '.xxx', streakDays: 7, streak: '1 周' },
    moodSummary: { averageMood: 5.7, mostCommonMood: 6, totalMoodRecords: 3 },
  })
  const over = kept('over', { endDate: '2027-01-01' })
  // A habit that is over has nothing due, so its one tick stands in as the due figure too: 1 of 1.
  expect(habitDashboard([over], [{ habitId: 'over', day: today }], today)).toMatchObject({ weekCompletionRate: 100 })
  expect(habitDashboard([], [], today)).toMatchObject({
    topStreakHabit: null,
    moodSummary: null,
    weekCompletionRate: 0,
  })
})
