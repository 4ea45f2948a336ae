// Time that belongs to a test: it goes on when nobody is at work any more. How busy the machine is makes no difference to
// what happens, nor to its order.
import { setImmediate as turn } from 'node:timers/promises'
import { vi } from 'vitest'

const clocks = ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] as const
/** So often what is underway goes on by itself before a millisecond is over. */
const turns = 10

/** What takes as long as the machine needs: loading the app, the server's answers. */
const work = new Set<Promise<unknown>>()
/** Time stands still until this is done. */
export async function standingStill<T>(one: Promise<T>) {
  work.add(one)
  try {
    return await one
  } finally {
    work.delete(one)
  }
}

export async function inOwnTime(now: Date, live: () => Promise<unknown>) {
  vi.useFakeTimers({ toFake: [...clocks], now })
  let isOver = false
  const lived = live().finally(() => {
    isOver = true
  })
  lived.catch(() => {}) // is thrown below
  while (!isOver) {
    for (let i = 0; i < turns; i++) {
      await turn()
      if (!work.size) continue
      await Promise.allSettled(work)
      i = 0
    }
    vi.advanceTimersByTime(1)
  }
  vi.useRealTimers()
  await lived
}
