/*
 * Runs the countdown store on a fresh Pinia, with the automation call mocked, and checks its
 * order, its day counts and its answer for the days reached.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { addDays } from '#core/date'
import { today } from '@/marlo/helper/today'
import { automationService } from '@/marlo/service/automation'
import { useCountdownStore } from './countdown'

test('the nearest five are known, and a rule hears of each day that is reached', () => {
  setActivePinia(createPinia())
  const store = useCountdownStore()
  // Offsets from today; each index becomes the id, so the two zeros are ids 1 and 5.
  const days = [3, 0, 9, -2, 40, 0, 1, 7]
  store.setCountdowns(days.map((days, id) => ({ id, title: `${days}`, targetDate: addDays(today.value, days) })))
  expect(store.upcomingCountdowns.map(({ title }) => title)).toEqual(['0', '0', '1', '3', '7'])
  expect([store.calculateDays(store.countdownList[2]), store.calculateDays(addDays(today.value, -2))]).toEqual([9, -2])

  // Mocked so that no rule runs; the calls keep the list's order.
  const trigger = vi.spyOn(automationService, 'triggerCountdownReached').mockResolvedValue([] as never)
  expect(store.checkCountdownReached()).toBe(2)
  expect(trigger.mock.calls).toMatchObject([
    [1, { title: '0', targetDate: today.value }],
    [5, {}],
  ])
})
