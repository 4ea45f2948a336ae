import { ref } from 'vue'
import { toDateString } from '#core/date'
import { onAppShow } from '@/phone/hooks'

const day = () => toDateString(new Date())

/** The user's day; follows the clock past midnight, and through a night in the pocket. */
export const today = ref(day())
/** Now, in milliseconds, as exactly as "5分钟前" needs it. */
export const now = ref(Date.now())
const follow = () => {
  today.value = day()
  now.value = Date.now()
}
onAppShow(follow)
setInterval(follow, 30_000)
