/*
 * Runs the payload builders of six kinds of records on sparse or odd input and compares the fields
 * that matter. The builders are called while the table is put together, so each row already holds
 * a finished payload, and a builder that throws there stops the whole file instead of failing one
 * row. Rows cover names that change on the way, such as `dayOfWeek` to `weekDay`, texts that
 * become numbers, and lists that become one text with commas. A period's duration counts both end
 * days: the 1st to the 5th gives 5, and an end before the start gives 1.
 */
import { expect, test, vi } from 'vitest'
import { buildAccountPayload } from './account'
import { buildCountdownPayload } from './countdown'
import { buildCoursePayload } from './course'
import { buildDiaryPayload } from './diary'
import { buildGoalPayload } from './goal'
import { buildPeriodPayload } from './period'

// the table below is built before the first test runs
vi.spyOn(console, 'error').mockReturnValue()
vi.spyOn(console, 'warn').mockReturnValue()

// a new record's payloads stand with it, as in memo.test.ts
test.each([
  [buildCountdownPayload({ isRepeating: true, gradient: '#43e97b 0%' }), { type: 1, isRepeat: true, targetDate: '' }],
  [buildCountdownPayload({ gradient: 'linear-gradient(#43e97b, #38f9d7)' }), { backgroundColor: '#43e97b' }],

  [buildGoalPayload({ targetCount: '30', status: 1 }), { targetValue: 30, currentValue: 0, unit: '次', status: 1 }],

  [
    buildCoursePayload({ name: '高数', dayOfWeek: 7, startTime: '08:00', location: 'A1' }),
    { courseName: '高数', weekDay: 7, startTime: '08:00:00', endTime: '', classroom: 'A1', color: '#3B82F6' },
  ],

  [
    buildAccountPayload({ type: 'income', amount: 'x', walletId: '', tags: ['a', 'b'] }),
    { type: 2, amount: 0, walletId: null, categoryId: null, accountDate: '', tags: 'a,b' },
  ],
  [buildAccountPayload({ type: 'income', typeValue: 1 }), { type: 1 }],
  [buildAccountPayload({ type: 2 }), { type: 2 }],

  [
    buildPeriodPayload({ startDate: '2024-03-01', endDate: '2024-03-05', symptoms: ['痛经', 3], flow: '量多' }),
    { duration: 5, cycle: 28, symptoms: '{"symptoms":["痛经"],"flow":"量多"}', intensity: 3, mood: 2 },
  ],
  [
    buildPeriodPayload({
      startDate: '2024-03-05',
      endDate: '2024-03-01',
      mood: 'Anxious',
      intensity: '1',
      flow: '量中',
    }),
    { duration: 1, mood: 5, intensity: 1 },
  ],
  [
    buildPeriodPayload({ symptoms: '{"symptoms":["头痛"],"flow":"量少","mood":"7"}', duration: 4, note: 'n' }),
    { endDate: null, duration: 4, symptoms: '{"symptoms":["头痛"],"flow":"量少"}', mood: 7, remark: 'n', notes: 'n' },
  ],
  [buildPeriodPayload({ symptoms: '痛经', flow: '?' }), { symptoms: '{"symptoms":[],"flow":"?"}', intensity: 2 }],

  [
    buildDiaryPayload({ content: ` ${'字'.repeat(30)}`, mood: '4.7', weather: '晴', images: ['a', 'b'] }),
    { title: '字'.repeat(18), mood: 4, weather: 1, imageUrls: 'a,b', audioUrl: '' },
  ],
  [buildDiaryPayload({ mood: 0, voiceMemos: [{ path: '/a.mp3' }, {}] }), { mood: 3, title: '', audioUrl: '/a.mp3' }],
])('payload %#', (payload, expected) => {
  // Fields that a row doesn't name go unchecked, while a null or an empty text that it does name
  // has to be exactly that.
  expect(payload).toMatchObject(expected)
})
