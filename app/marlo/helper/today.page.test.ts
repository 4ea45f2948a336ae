/*
 * Moves the shared day by hand: a value still equal to the former day's month moves on, another
 * stays.
 */
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { monthOf } from '#core/month'
import { followToday, today } from './today'

test('what a page begins with follows the clock past midnight, until another month is chosen', async () => {
  today.value = '2027-01-31'
  const [first, chosen] = [followToday(monthOf), followToday(monthOf)]
  chosen.value = '2026-12'
  today.value = '2027-02-01'
  // The watcher runs only with the next flush.
  await nextTick()
  expect([first.value, chosen.value]).toEqual(['2027-02', '2026-12'])
})
