import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, watchEffect } from 'vue'
import { remainingTime } from './remaining-time'

vi.mock('@/marlo/offline/clock', () => ({ serverNow: () => Date.now() }))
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
  vi.advanceTimersByTime(1700)
  expect(seen).toEqual(['25:0:2 true', '25:0:1 true', '25:0:0 true'])
  scope.stop()
  vi.advanceTimersByTime(2000)
  expect([seen.length, vi.getTimerCount()]).toEqual([3, 0])
})
