/*
 * Runs the countdown on fake timers, with the faked `Date.now()` as the server's time, and
 * collects what synchronous effects see. The page's visibility is one shared object that a test
 * switches.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, reactive, watchEffect } from 'vue'
import { remainingTime, timed } from './remaining-time'

const page = vi.hoisted(() => ({ shown: true }))
vi.mock('@/marlo/offline/clock', () => ({ serverNow: () => Date.now() }))
vi.mock('@/phone/hooks', () => ({ usePage: () => reactive(page) }))
afterEach(() => void vi.useRealTimers())

test('what is left follows the clock as long as somebody looks', () => {
  vi.useFakeTimers({ now: 400 })
  const seen: string[] = []
  const scope = effectScope()
  scope.run(() =>
    watchEffect(
      () => {
        const { h, m, s, ms } = remainingTime(90_000_000 + 2000)
        seen.push(`${h}:${m}:${s} ${ms > 0}`)
      },
      { flush: 'sync' },
    ),
  )
  // At 400 there are 90,001.6 seconds left, rounded up to 25:0:2. The timer fires on full seconds,
  // at 1000 and 2000.
  vi.advanceTimersByTime(1700)
  expect(seen).toEqual(['25:0:2 true', '25:0:1 true', '25:0:0 true'])
  scope.stop()
  vi.advanceTimersByTime(2000)
  // The pending timer fires once more, but without a reader nothing sets the next one.
  expect([seen.length, vi.getTimerCount()]).toEqual([3, 0])
})

test('below other pages nothing counts, and what comes up again is right at once', () => {
  vi.useFakeTimers({ now: 0 })
  const scope = effectScope()
  const seen: number[] = []
  scope.run(() => {
    const left = timed(() => remainingTime(59_000).s)
    watchEffect(() => void seen.push(left.value), { flush: 'sync' })
  })
  reactive(page).shown = false
  // While hidden, `timed` repeats its last result without reading the clock, so the timer isn't
  // set again.
  vi.advanceTimersByTime(30_000)
  expect([seen, vi.getTimerCount()]).toEqual([[59], 0])
  reactive(page).shown = true
  expect(seen).toEqual([59, 29])
  scope.stop()
})
