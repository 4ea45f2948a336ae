/*
 * Checks that `HabitApi.checkIn` takes its default date when it is called, by moving a fake clock
 * past midnight between two calls. It compares the data handed to the mocked `request`, so nothing
 * is sent.
 */
import { expect, test, vi } from 'vitest'
import { request } from '@/marlo/request'
import { HabitApi } from './habit'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))

test('a check-in without a date is one of the moment it is made, not of the start of the app', async () => {
  vi.useFakeTimers({ now: new Date('2026-01-31T23:59:00Z') })
  await HabitApi.checkIn(7)
  vi.setSystemTime(new Date('2026-02-01T00:01:00Z'))
  await HabitApi.checkIn(7)
  await HabitApi.checkIn(7, '2026-01-30', 'late')
  // The real clock is restored before the comparison, so a failed expectation leaves no fake
  // timers behind.
  vi.useRealTimers()
  // The round trip through JSON turns dates into ISO text and drops undefined keys, such as a mood
  // that wasn't given.
  expect(vi.mocked(request).mock.calls.map(([{ data }]) => JSON.parse(JSON.stringify(data)))).toEqual([
    { habitId: 7, date: '2026-01-31T23:59:00.000Z', remark: '' },
    { habitId: 7, date: '2026-02-01T00:01:00.000Z', remark: '' },
    { habitId: 7, date: '2026-01-30', remark: 'late' },
  ])
})
