/*
 * Checks what is read out of somebody's records: the best hours, odd spending, broken streaks, the
 * outlook of a goal and the weekly insights. All cases count back from one fixed `today`, a
 * Sunday, so the last seven days run from 25 to 31 January. Records are plain objects with just
 * the fields that the functions read. Many cases sit right on a threshold, or one step beside it,
 * so a changed comparison shows up here.
 */
import { expect, test } from 'vitest'
import { addDays } from './date'
import { anomaliesOf, insightsOf, type LookedAt, predictionOf, productivityOf } from './insight'

const today = '2027-01-31'
const daysAgo = (count: number) => addDays(today, -count)
/**
 * Newest first: `last` is how many days ago the latest one was, so `lastDays(3, 3)` is 3, 4 and 5
 * days ago.
 */
const lastDays = (count: number, last = 0) => Array.from({ length: count }, (_, i) => daysAgo(last + i))

test('the best time of the day follows from when tasks were done', () => {
  const at = (hour: string, count: number) =>
    Array.from({ length: count }, () => ({ completeTime: `${today}T${hour}:10:00` }))
  const open = { completeTime: null }
  // Levels are thirds of the busiest hour, rounded up: 2 of 6 is low, 3 of 6 medium. The peak is
  // the best pair of neighbouring hours, 9 and 10 with 2 + 6 tasks, and 8 / 7 days gives 1.1. The
  // open task counts only in the total.
  expect(productivityOf([open, ...at('09', 2), ...at('10', 6), ...at('13', 3)], today)).toMatchObject({
    startDate: '2027-01-25',
    totalTasks: 12,
    completedTasks: 11,
    dailyTrend: { '2027-01-25': 0, [today]: 11 },
    hourlyDistribution: { 9: 2, 10: 6, 11: 0, 12: 0, 13: 3 },
    productivityLevels: [
      { startHour: 9, endHour: 10, level: 'low', taskCount: 2 },
      { startHour: 10, endHour: 11, level: 'high', taskCount: 6 },
      { startHour: 13, endHour: 14, level: 'medium', taskCount: 3 },
    ],
    peakTimeStart: '09:00:00',
    peakTimeEnd: '11:00:00',
    peakTaskCount: 1.1,
  })
  // Four tasks are one short of the five that a peak needs.
  expect(productivityOf(at('23', 4), today)).not.toHaveProperty('peakTimeStart')
  expect(productivityOf([], today)).toMatchObject({ totalTasks: 0, dailyTrend: {}, hourlyDistribution: {} })
})

const nothing: LookedAt = { entries: [], habits: [], checkIns: [] }
const paid = (date: string, amount: number, category = '餐饮') => ({ type: 'expense' as const, date, amount, category })

test.each([
  ['twice the usual is a little much', [30, 30, 30], 60, 'medium', 100],
  ['three times is a lot', [20, 30, 40], 90, 'high', 200],
  ['less isn’t told', [30, 30, 30], 59, undefined, undefined],
  ['nor is anything, before it is known what is usual', [30, 30], 900, undefined, undefined],
])('spending: %s', (_what, before, amount, severity, deviationPercent) => {
  // The earlier expenses lie 9, 39 and 69 days back, before the seven days, and so form the usual
  // 30. The tested one is on the first of the seven, which still counts.
  const entries = [...before.map((each, i) => paid(daysAgo(10 + 30 * i - 1), each)), paid(daysAgo(6), amount)]
  const { spendingAnomalies } = anomaliesOf({ ...nothing, entries }, today)
  expect(spendingAnomalies).toMatchObject(
    severity ? [{ anomalyDate: daysAgo(6), amount, severity, deviationPercent }] : [],
  )
})

// Missed days are those between the last check-in and today: last ticked 7 days ago makes 6 and is
// told, 8 days ago makes 7 and is too old. A check-in today makes -1, so nothing is broken.
test.each([
  ['three days, then none', lastDays(3, 3), { streakBreakDays: 2, lastMissedDate: daysAgo(3), severity: 'medium' }],
  ['a long one', lastDays(9, 7), { streakBreakDays: 6, severity: 'high' }],
  ['broken before', lastDays(9, 8), undefined],
  ['today is still open', lastDays(5, 1), undefined],
  ['two days are none', lastDays(2, 3), undefined],
  ['taken up again', [today, ...lastDays(5, 3)], undefined],
])('a streak that broke: %s', (_what, days, expected) => {
  const checkIns = days.map(day => ({ habitId: 5, day }))
  const report = anomaliesOf({ ...nothing, habits: [{ id: 5, title: '早起' }], checkIns }, today)
  expect(report).toMatchObject({ hasAnomalies: !!expected, habitAnomalies: expected ? [expected] : [] })
})

// With 11 done, the pace is 1.1 a day against 9 / 11 needed, or 134 percent, capped at 100 as a
// probability. A check-in today moves the count to tomorrow: 10 / 11 a day against 10 / 10 is 91.
test.each([
  // 10 days of 21 are gone
  ['ahead', 11, [], 100, '2027-02-08'],
  ['on_track', 9, [], 90, '2027-02-12'],
  ['on_track', 10, [today], 91, '2027-02-11'],
  ['at_risk', 8, [], 73, '2027-02-14'],
  ['behind', 2, [], 12, '2027-04-30'],
  ['behind', 0, [], 0, undefined],
] as const)('a goal that is %s with %d of 20', (status, currentValue, checkinRecords, probability, end) => {
  const goal = { id: 1, title: '跑步', targetValue: 20, currentValue, checkinRecords }
  const dates = { startDate: daysAgo(10), endDate: addDays(today, 10) }
  const prediction = predictionOf({ ...goal, ...dates }, today)
  // Without any progress there is no average to project, so the date is missing instead of
  // endlessly far.
  expect(prediction.estimatedCompletionDate).toBe(end)
  expect(prediction).toMatchObject({
    predictionStatus: status,
    achievementProbability: probability,
    daysRemaining: 10,
  })
})

test('a goal of a few times a year needs a little each day, and has time until the first is due', () => {
  const books = { id: 1, title: '读书', targetValue: 12, currentValue: 0, checkinRecords: [] }
  const year = { startDate: '2027-01-01', endDate: '2027-12-31' }
  const second = predictionOf({ ...books, ...year }, '2027-01-02')
  // 12 / 364 is about 0.033; one decimal would make it 0, so small values keep one significant
  // digit.
  expect(second).toMatchObject({ dailyRequired: 0.03, predictionStatus: 'on_track' })
  // After 32 days 12 * 32 / 365 is just above 1: the first book is due, and the grace ends.
  expect(predictionOf({ ...books, ...year }, '2027-02-02').predictionStatus).toBe('behind')
})

test('a goal that begins today is on track, and one whose time is over isn’t', () => {
  const goal = { id: 1, title: '跑步', targetValue: 30, currentValue: 0, checkinRecords: [], startDate: today }
  const begun = { predictionStatus: 'on_track', dailyRequired: 1, daysRemaining: 29 }
  expect(predictionOf({ ...goal, endDate: addDays(today, 29) }, today)).toMatchObject(begun)
  expect(predictionOf({ ...goal, endDate: addDays(today, 29) }, today)).not.toHaveProperty('achievementProbability')
  // 29 of 30 is nearly there, but with no day left the pace is set to 0, whatever was reached.
  const over = { ...goal, currentValue: 29, startDate: daysAgo(40), endDate: daysAgo(1) }
  expect(predictionOf(over, today)).toMatchObject({ predictionStatus: 'behind', achievementProbability: 0 })
})

test('a week is compared with those before it, as soon as there are two weeks of records', () => {
  const none = { tasks: [], habits: [], goals: [], diaries: [], memos: [], entries: [] }
  const done = (days: string[]) => days.map(day => ({ status: 2, completeTime: `${day}T09:00:00` }))
  // Thirteen days with a record are one short of the fourteen needed before anything is said.
  expect(insightsOf({ ...none, tasks: done(lastDays(13)) }, today)).toEqual([])
  const diaries = lastDays(14).map((diaryDate, i) => ({ diaryDate, mood: i % 2 ? 5 : 1 }))
  // One task on each of the last seven days and one more on each good-mood day: 7 + 3 this week, 4
  // the week before. That ties tasks to mood closely enough for the mood text to take the place of
  // spending.
  const tasks = done([...lastDays(7), ...lastDays(14).filter((_, i) => i % 2)])
  const told = insightsOf({ ...none, tasks, diaries, entries: [paid(today, 10)] }, today)
  expect(told.map(({ category }) => category)).toEqual(['diary', 'task', 'general'])
  expect(told[1]?.content).toBe('1月25日至1月31日完成了 10 个任务，之前1周平均每周 4 个任务。') // he wasn't there earlier
  expect(told[2]?.title).toBe('心情好的日子，完成的任务更多')
  // he spends as ever, and has begun to write it down
  const newBook = insightsOf(
    { ...none, diaries: diaries.map(each => ({ ...each, mood: 1 })), entries: lastDays(9).map(day => paid(day, 30)) },
    today,
  )
  // The first expense is only two days older than the seven, so there is no full week to compare
  // with and spending stays out.
  expect(newBook.map(({ category }) => category)).toEqual(['diary'])
  const [coffee] = insightsOf({ ...none, entries: lastDays(35).map(day => paid(day, 18.37)) }, today)
  expect(coffee?.content).toBe('1月25日至1月31日支出 ¥128.59，之前4周平均每周 ¥128.59。')
  // a month's only purchase is older than the weeks that are compared: nothing isn't more than nothing
  const once = { ...none, tasks: done(lastDays(14)), entries: [paid(daysAgo(28), 800)] }
  // 28 days ago leaves three full weeks to compare, which reach back 27 days: the purchase falls
  // just outside, both sums are 0 and no text is made.
  expect(insightsOf(once, today).map(({ category }) => category)).toEqual(['task'])
})
