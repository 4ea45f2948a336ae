import { computed, ref, watch } from 'vue'
import { type Day, toDateString, toDateTimeString } from '#core/date'
import { onAppShow } from '@/phone/hooks'

const day = () => toDateString(new Date())

/** The user's day; follows the clock past midnight, and through a night in the pocket. */
export const today = ref(day())
/** Now, in milliseconds, as exactly as "5分钟前" needs it. */
export const now = ref(Date.now())
/** The same as records tell moments. */
export const nowText = computed(() => toDateTimeString(new Date(now.value)))
const readClock = () => {
  today.value = day()
  now.value = Date.now()
}
onAppShow(readClock)
setInterval(readClock, 30_000)

/**
 * The day, or by `of` the month, that a page begins with: the present one, past midnight too, until another is chosen.
 *
 *   const month = followToday(monthOf)
 */
export function followToday(of = (day: Day): string => day) {
  const shown = ref(of(today.value))
  watch(today, (day, before) => {
    if (shown.value === of(before)) shown.value = of(day)
  })
  return shown
}
