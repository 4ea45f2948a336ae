import { computed, customRef } from 'vue'
import { activityStatusAt, type Times } from '#core/activity'
import { serverNow } from '@/marlo/offline/clock'
import { usePage } from '@/phone/hooks'

let timer: ReturnType<typeof setTimeout> | undefined
/** The server's time. It runs, second by second, only while somebody looks. */
const clock = customRef<number>((track, trigger) => ({
  get() {
    track()
    const now = serverNow()
    if (!timer) timer = setTimeout(tick, 1000 - (now % 1000))
    function tick() {
      timer = undefined
      trigger()
    }
    return now
  },
  set() {},
}))

/** What is left until a time, in milliseconds or as a text; with `ms` at 0 or less it is over. Templates that show it follow. */
export function remainingTime(end: number | string) {
  const ms = new Date(end).getTime() - clock.value
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return { h: Math.floor(seconds / 3600), m: Math.floor(seconds / 60) % 60, s: seconds % 60, ms }
}

/** Whether an activity is on. Templates that show it follow. */
export const activityStatus = (times: Times) => activityStatusAt(times, clock.value)
/** The time itself, for what else follows from it. */
export const timeNow = () => clock.value

/** For pages and their parts: what follows from the time, which stands still while the page isn't on screen. */
export function timed<Result>(read: () => Result) {
  const page = usePage()
  let last: { result: Result } | undefined
  return computed(() => {
    if (page.shown || !last) last = { result: read() }
    return last.result
  })
}
