/*
 * Checks the period calendar from raw records up to what a user is told about a day. A small
 * builder passes start, end and extras through normalizePeriod, and two shared records, 28 days
 * apart, feed most of the later cases. Today is handed in as a plain date, so no result hangs on
 * the clock. The tables pin the edges of each rule, usually with the day before and the day after
 * a change.
 */
import { expect, test } from 'vitest'
import { normalizePeriod } from './period'
import type { Cycle } from './period-cycle'
import {
  asExpected,
  cycleToday,
  nextPeriodText,
  periodDays,
  periodMarks,
  phaseOf,
  predictPeriod,
  recordable,
} from './period-cycle'
import { isMarkShown, normalizePeriodSettings, periodSettingsIn, withPeriodSettings } from './period-settings'
import { periodTrends, summarizePeriods } from './period-summary'
import { normalizeSetting } from './setting'

const recorded = (startDate: string, endDate = '', more = {}) => normalizePeriod({ startDate, endDate, ...more })

// Expected triples are next start, cycle length and period length. The overlapping case joins 31
// January to 5 February, 6 days, and sets it beside 28 February to 1 March, 3 days: the mean of
// 4.5 is told as 5. Gaps of 60 and 28 days give 28, but a 60 with no other gap beside it is used
// as it stands.
test.each([
  ['nothing recorded', [], null],
  ['one period returns by its own cycle', [recorded('2024-03-01', '2024-03-05', { cycle: 30 })], ['2024-03-31', 30, 5]],
  ['an open one lasts as long as expected', [recorded('2024-03-01', '', { duration: 4 })], ['2024-03-29', 28, 4]],
  ['a start alone is one day', [recorded('2024-01-01', '2024-01-05'), recorded('2024-02-01')], ['2024-03-03', 31, 3]],
  [
    'overlapping records are one period',
    [recorded('2024-02-28', '2024-03-01'), recorded('2024-01-31', '2024-02-02'), recorded('2024-02-01', '2024-02-05')],
    ['2024-03-27', 28, 5],
  ],
  [
    'days marked one by one are one period',
    [recorded('2024-01-01'), recorded('2024-01-29', '2024-01-29'), recorded('2024-01-30'), recorded('2024-01-31')],
    ['2024-02-26', 28, 2],
  ],
  [
    'a month that was not recorded',
    [recorded('2024-01-01'), recorded('2024-03-01'), recorded('2024-03-29')],
    ['2024-04-26', 28, 1],
  ],
  ['nothing but long gaps', [recorded('2024-01-01'), recorded('2024-03-01')], ['2024-04-30', 60, 1]],
])('the next period: %s', (_case, records, expected) => {
  // With nothing recorded the prediction is null, and the && hands that null on to be compared
  // instead of reading fields from it.
  const told = predictPeriod(records)
  expect(told && [told.nextPredictedDate, told.avgCycleLength, told.avgPeriodLength]).toEqual(expected)
})

/**
 * The second period is open and expected to last 4 days, 29 February to 3 March; 28 days after its
 * start comes 28 March.
 */
const records = [recorded('2024-02-01', '2024-02-05'), recorded('2024-02-29', '', { duration: 4 })]
const on = (today: string): Cycle => ({ records, prediction: predictPeriod(records), today })

test.each([
  ['2024-02-05', ['period']],
  ['2024-02-06', []],
  ['2024-03-01', ['period']],
  ['2024-03-02', ['predicted']], // the rest of an open period
  ['2024-03-08', []],
  ['2024-03-09', ['fertile']],
  ['2024-03-14', ['ovulation', 'fertile']],
  ['2024-03-15', ['fertile']],
  ['2024-03-28', ['predicted']],
  ['2024-04-02', []],
])('%s is marked %s', (day, marks) => {
  // Today splits the open period: 1 March is recorded, 2 March only predicted. Ovulation on 14
  // March is 14 days before the next start.
  expect(periodMarks(day, on('2024-03-01'))).toEqual(marks)
})

test.each([
  ['2024-01-30', { first: true }],
  ['2024-01-31', { first: '2024-02-01' }],
  ['2024-02-01', {}], // it begins there already
  ['2024-02-03', { last: '2024-02-01' }], // ended too late
  ['2024-02-05', {}],
  ['2024-02-06', { last: '2024-02-01' }],
  ['2024-02-07', { first: true }],
  ['2024-02-29', { last: '2024-02-29' }], // a single day
  ['2024-03-05', { last: '2024-02-29' }],
  ['2024-03-14', { first: true }], // nobody ended it, but that is another one
])('on %s one can record %s', (day, expected) => {
  // An option holds either true, for a new period, or the record whose first or last day would
  // move; that record is shown by its start date.
  const can = Object.entries(recordable(day, records)).map(([name, of]) => [name, of === true || of.startDate])
  expect(Object.fromEntries(can)).toEqual(expected)
})

test('a period without an end lasts as long as the ended ones', () => {
  const [before, open] = [recorded('2024-01-01', '2024-01-07'), recorded('2024-01-29', '', { duration: 5 })]
  // The ended period took 7 days, so the open one runs to 4 February although its own record
  // expects 5. With no ended period to learn from, it stays as it was.
  const records = asExpected([before, open])
  const on = (today: string) => cycleToday({ records, prediction: predictPeriod(records), today }).isInPeriod
  expect([on('2024-02-04'), on('2024-02-05')]).toEqual([true, false])
  expect(asExpected([open])).toEqual([open])
})

test('a period that runs into the next month marks both', () => {
  const cycle = { ...on('2024-05-01'), records: [recorded('2024-01-30', '2024-02-02')] }
  expect(periodDays('2024-01', cycle).period).toEqual(['2024-01-30', '2024-01-31'])
  expect(periodDays('2024-02', cycle).period).toEqual(['2024-02-01', '2024-02-02'])
})

test.each([
  [3, '还有 3 天'],
  [0, '预计今天开始'],
  [-2, '已推迟 2 天'],
])('%i days to the next period: %s', (days, text) => expect(nextPeriodText(days)).toBe(text))

test('today: how far the next period is, or how late', () => {
  expect(cycleToday(on('2024-03-01'))).toMatchObject({ isInPeriod: true, day: 2, phase: 'menstrual', daysToNext: 27 })
  // 7 April is ten days past the predicted 28 March, and beyond day 28 no phase is told.
  expect(cycleToday(on('2024-04-07'))).toMatchObject({ isInPeriod: false, phase: 'unknown', daysToNext: -10 })
  const nobody = cycleToday({ records: [], prediction: null, today: '2024-03-01' })
  expect(nobody).toMatchObject({ day: 0, phase: 'unknown', daysToNext: undefined })
  // Initials keep the borders readable: in a cycle of 28 days the phase changes after days 5, 13
  // and 16, and days 0 and 29 lie outside.
  const phases = [0, 1, 5, 6, 13, 14, 16, 17, 28, 29].map(day => phaseOf(day, 28)[0])
  expect(phases.join('')).toBe('ummffoollu')
})

test('a month counts its own days, and none to come', () => {
  const open = [...records, recorded('2024-03-30', '', { duration: 5 })]
  expect(summarizePeriods(open, '2024-02', '2024-03-31')).toMatchObject({ periodDays: 6, recordCount: 2 })
  // March gets 3 days from the period begun on 29 February, plus the 30th and 31st; the days
  // expected in April are not counted.
  expect(summarizePeriods(open, '2024-03', '2024-03-31')).toMatchObject({ periodDays: 5, recordCount: 2 })
  // a slip of the finger holds nobody up
  const endless = [recorded('0001-01-01', '9999-12-31')]
  expect(summarizePeriods(endless, '2024-02', '2024-03-31')).toMatchObject({ periodDays: 29, recordCount: 1 })
  expect(periodTrends([], 6, '2024-03-31')).toEqual({ cycleLengths: [], maxLength: 0, minLength: 0, avgLength: 0 })
})

test('the settings live among those of other pages, and what does not fit is left out', () => {
  const settings = normalizePeriodSettings({ defaultFlow: 'light', defaultCycle: 40, reminderTime: '7:30', x: 1 })
  expect(settings).toMatchObject({ defaultFlow: 'light', defaultCycle: 28, reminderTime: '09:00' })
  const others = normalizeSetting({ reminderConfig: '{"taskEnabled":false}' })
  const saved = withPeriodSettings(others, { ...settings, showPrediction: false })
  // Both groups share reminderConfig, so saving must add periodReminders without losing
  // taskEnabled, which arrived as JSON text.
  expect(saved.reminderConfig).toMatchObject({ taskEnabled: false, periodReminders: { lateReminder: true } })
  // What was saved is laid over the other settings before reading, as it need not hold all of
  // them.
  const read = periodSettingsIn({ ...others, ...saved })
  expect(read).toEqual({ ...settings, showPrediction: false })
  const marks = (['period', 'ovulation', 'fertile', 'predicted'] as const).filter(mark => isMarkShown(mark, read))
  expect(marks).toEqual(['period', 'ovulation', 'fertile'])
})
