/*
 * Checks how loosely shaped input becomes records with fixed fields, and how the helpers for days,
 * times and lists treat odd input. The table holds a name, a function and an expected value for
 * each case, and runs whole under two time zones, one ahead of UTC and one behind it, so that a
 * day wrongly taken by way of UTC shows in one of them. The zone is state of the whole process, so
 * hooks set it and put it back. The last test stands outside these zones and cleans records twice.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { normalizeAccountEntry } from './account'
import { buildGradient, colorFromGradient, normalizeCountdown } from './countdown'
import { normalizeCourse } from './course'
import {
  addDays,
  addMinutes,
  daysUntil,
  daysUntilNext,
  nextOccurrence,
  toDateString,
  toDateTimeString,
  toTimeString,
} from './date'
import { normalizeDiary, weatherCodeOf } from './diary'
import { normalizeGoal } from './goal'
import { normalizePeriod } from './period'
import { normalizeSemester } from './semester'
import { joinList, parseList, toNumber } from './value'

/**
 * A date-time without a zone is read as local time. Noon lies hours away from midnight and from
 * the change of clocks, so the local day is the one asked for.
 */
const noon = (day: string) => new Date(`${day}T12:00`)
/**
 * The next yearly return of a day, as text. 29 February falls back to the 28th only in years
 * without it: seen from 2025-03-01 it is 2026-02-28, but from 2027-03-01 it is 2028-02-29 again.
 */
const next = (day: string, today: string) => toDateString(nextOccurrence(day, true, noon(today)))

// A new record's cases stand with it, as in memo.test.ts.
// Functions, since the zone is set only when the tests run. The second zone turns its clocks back on 1 November 2026.
const cases: [string, () => unknown, unknown][] = [
  [
    'number of null, nothing and a word',
    () => [toNumber(null, 3), toNumber(undefined, 3), toNumber('x', 3)],
    [0, 3, 3],
  ],
  ['lists', () => [parseList(' a, ,b'), parseList(['a ', '', 5]), parseList(7)], [['a', 'b'], ['a', '5'], []]],
  ['joined lists', () => [joinList(['a ', '', 'b']), joinList('a, b'), joinList(null)], ['a,b', 'a, b', '']],

  ['day of a day', () => toDateString('2024-03-05'), '2024-03-05'],
  ['day of a short array', () => toDateString([2024, 3]), '2024-03-01'],
  ['day of a local time', () => toDateString('2024-03-05 23:30:00'), '2024-03-05'],
  ['day of a date', () => toDateString(new Date(2024, 2, 5)), '2024-03-05'],
  ['day of no date', () => [[], null, false, '', 'abc 1', [2024, 'x']].map(toDateString), ['', '', '', '', '', '']],
  ['time', () => [toTimeString('09:30', true), toTimeString('09:30:15')], ['09:30:00', '09:30']],
  ['time of an array', () => toTimeString([2024, 1, 5, 8, 7]), '08:07'],
  ['time of a date-time', () => toTimeString('2024-01-05T08:07:06', true), '08:07:06'],
  ['date-time with a blank', () => toDateTimeString('2024-01-05 10:00:00'), '2024-01-05T10:00:00'],
  ['date-time drops the zone', () => toDateTimeString('2024-01-05T10:00:00.000Z'), '2024-01-05T10:00:00'],
  ['date-time drops the zone of a short time', () => toDateTimeString('2024-01-05T10:00+08:00'), '2024-01-05T10:00'],
  ['date-time of a day', () => toDateTimeString('2024-01-05'), '2024-01-05T00:00:00'],
  ['date-time of an array', () => toDateTimeString([2024, 1, 5, 8]), '2024-01-05T08:00:00'],

  ['29 February, after it', () => next('2020-02-29', '2025-03-01'), '2026-02-28'],
  ['29 February, before a leap year', () => next('2020-02-29', '2027-03-01'), '2028-02-29'],
  ['29 February, on the 28th', () => daysUntilNext('2020-02-29', true, noon('2025-02-28')), 0],
  ['a repeating day years ahead', () => daysUntilNext('2027-05-01', true, noon('2025-06-01')), 334],
  ['three days ago', () => daysUntil('2025-01-01', noon('2025-01-04')), -3],
  ['across the end of summer time', () => daysUntil('2026-11-02', noon('2026-10-31')), 2],
  ['back across its beginning', () => daysUntil('2026-03-07', noon('2026-03-09')), -2],
  [
    'no day',
    () => [nextOccurrence('x', true), daysUntil(''), addDays('', 3), addMinutes('', 5)],
    [undefined, 0, '', ''],
  ],

  ['gradient', () => buildGradient(), 'linear-gradient(135deg, #667eea 0%, #667eeaCC 100%)'],
  ['its colour', () => colorFromGradient('linear-gradient(135deg, #ff0000 0%, #00ff00 100%)'), '#ff0000'],
  ['weather codes', () => ['晴', '雾天', '多云', '7', '阳光', 'constructor'].map(weatherCodeOf), [1, 6, 2, 7, 0, 0]],

  [
    'countdown',
    () => normalizeCountdown({ targetDate: [2020, 5, 1], isRepeating: true, gradient: 'x #43e97b', remainingDays: 0 }),
    { targetDate: '2020-05-01', isRepeat: true, backgroundColor: '#43e97b', gradient: 'x #43e97b', remainingDays: 0 },
  ],
  [
    'countdown without the days',
    () => normalizeCountdown({ targetDate: addDays(toDateString(new Date()), 3) }),
    { remainingDays: 3, gradient: buildGradient() },
  ],
  [
    'goal',
    () =>
      normalizeGoal({ targetCount: 3, currentCount: '4', category: 'health', checkinRecords: '2026-01-01,2026-01-02' }),
    { targetValue: 3, current: 4, progress: 100, color: '#10B981', checkinRecords: ['2026-01-01', '2026-01-02'] },
  ],
  ['goal without a target', () => normalizeGoal({ targetValue: 0, currentValue: 5 }), { progress: 0 }],
  [
    'goal with a progress and an odd category',
    () => normalizeGoal({ progress: 0, target: 2, current: 1, category: 'constructor' }),
    { progress: 0, color: '#6366F1' },
  ],
  [
    'course',
    () => normalizeCourse({ title: '高数', dayOfWeek: '7', startTime: '08:00:00', note: 'n' }),
    { courseName: '高数', weekDay: 7, startTime: '08:00', endTime: '', remark: 'n', location: '' },
  ],
  [
    'income',
    () => normalizeAccountEntry({ type: 2, amount: '12.5', accountDate: '2026-01-01', walletId: null }),
    { type: 'income', typeValue: 2, amount: 12.5, date: '2026-01-01', walletId: '' },
  ],
  [
    'income in page form',
    () => normalizeAccountEntry({ type: 'income', typeValue: 2 }),
    { type: 'income', typeValue: 2 },
  ],
  ['a word alone for the kind', () => normalizeAccountEntry({ type: 'income' }), { type: 'expense', typeValue: 1 }],
  [
    'period',
    () => normalizePeriod({ startDate: '2024-01-30', symptoms: '{"symptoms":["痛经"],"flow":"量多"}', note: 'n' }),
    { date: '2024-01-30', endDate: '', symptoms: ['痛经'], flow: '量多', notes: 'n', intensity: 3, mood: 2 },
  ],
  ['symptoms with commas', () => normalizePeriod({ symptoms: '痛经, 头痛' }), { symptoms: ['痛经', '头痛'] }],
  ['a flow without symptoms', () => normalizePeriod({ symptoms: '{"flow":"量少"}' }), { symptoms: [], flow: '量少' }],
  [
    'prediction',
    () => normalizePeriod({ nextDate: '2024-02-27', duration: 5, fertileWindow: { start: [2024, 2, 9] } }),
    {
      predictedPeriodStart: '2024-02-27',
      predictedPeriodEnd: '2024-03-02',
      fertileWindow: { start: '2024-02-09', end: '' },
    },
  ],
  ['prediction without a day', () => normalizePeriod({ duration: 5 }), { predictedPeriodEnd: '', fertileWindow: null }],
  [
    'diary',
    () =>
      normalizeDiary({ diaryDate: '2026-01-01', content: '😊'.repeat(20), weather: 2, mood: null, images: ['a', 'b'] }),
    {
      createTime: '2026-01-01T00:00:00',
      title: '😊'.repeat(18),
      weather: '多云',
      weatherCode: 2,
      mood: 0,
      imageUrls: 'a,b',
    },
  ],
  ['diary with words', () => normalizeDiary({ weather: '晴' }), { weather: '晴', weatherCode: 1, mood: 3, title: '' }],
  [
    'diary with records for texts and numbers',
    () => normalizeDiary({ weather: { toString: 1 }, mood: { toString: 1 }, date: [{ toString: 1 }] }),
    { weather: '', weatherCode: 0, mood: 3, date: '' },
  ],
  ['diary with an unknown code', () => normalizeDiary({ weather: '0' }), { weather: '', weatherCode: 0 }],
  [
    'semester',
    () => normalizeSemester({ semesterName: '大一上', startDate: [2026, 9, 1], isCurrent: false, current: true }),
    { name: '大一上', startDate: '2026-09-01', current: false, archived: false },
  ],
]

// Instant 0 is midnight UTC: 08:00 on 1 January 1970 in Shanghai, still 19:00 on 31 December in
// New York. Likewise 20:00 UTC on 5 March 2024 is 04:00 on the 6th in the one and 15:00 on the 5th
// in the other.
describe.each([
  ['Asia/Shanghai', '1970-01-01', '2024-03-06'],
  ['America/New_York', '1969-12-31', '2024-03-05'],
])('in %s', (zone, epoch, instant) => {
  // Read while the tests are being collected, before a hook has run, so both rounds remember the
  // zone that the process started with.
  const before = process.env.TZ
  // Setting the zone straight in the describe body wouldn't do: both bodies run before the first
  // test, and the second zone would hold for both rounds.
  beforeAll(() => {
    process.env.TZ = zone
  })
  afterAll(() => {
    // Assigning undefined to an environment variable stores the text "undefined", so a zone that
    // wasn't set has to be deleted.
    if (before === undefined) delete process.env.TZ
    else process.env.TZ = before
  })

  // Here the Z counts and the instant is converted. toDateTimeString differs: it drops the zone
  // and keeps the digits, so 10:00:00.000Z stays 10:00:00.
  test('an instant belongs to the local day', () => {
    expect([toDateString(0), toDateString('2024-03-05T20:00:00Z')]).toEqual([epoch, instant])
  })

  test.each(cases)('%s', (_, run, expected) => {
    // Called only here, after beforeAll, so the dates that a case builds are made in the zone
    // under test.
    const result = run()
    // A record is compared only in the fields that its case names, so further fields pass
    // unnoticed; lists and plain values must be equal as a whole. null also has the type "object",
    // hence the fallback to {}.
    if (typeof expected === 'object' && !Array.isArray(expected)) expect(result).toMatchObject(expected ?? {})
    else expect(result).toEqual(expected)
  })
})

// The second pass gets the output of the first, so each function must accept its own form too:
// symptoms come in as JSON text and come back as a list, and a weather code comes back with its
// word beside it.
test('cleaning a record again changes nothing', () => {
  for (const normalize of [normalizeGoal, normalizeCourse, normalizePeriod, normalizeDiary]) {
    // One input serves all four functions, so each also meets fields meant for the others.
    const record = normalize({ id: 1, content: 'c', weather: 3, symptoms: '["a"]', weekDay: 2, tags: 'a,b' })
    expect(normalize(record)).toEqual(record)
  }
})
