// The app's own clock: each minute it looks for what is due.
import { computed, watch } from 'vue'
import { clockTriggers } from '#core/automationRule'
import { now, today } from '@/marlo/helper/today'
import { reminderSet, userChanged } from '@/marlo/seams'
import { automationService } from '@/marlo/service/automation'
import { explainReminders } from '@/marlo/service/first-reminder'
import { listen } from '@/marlo/service/push'
import { openTold, tellDue } from '@/marlo/service/reminders'
import { signedInUser } from '@/marlo/session/session'
import { useCountdownStore } from '@/marlo/store/countdown'
import { useScheduleStore } from '@/marlo/store/schedule'
import { useUserStore } from '@/marlo/store/user'
import { noticeOpened } from '@/phone/notify'

const isAwaited = (trigger: string) => automationService.getEnabledRules().some(rule => rule.trigger === trigger)
const minute = computed(() => Math.floor(now.value / 60_000))

/** Whose lists were read, and on which day. */
let read = ''
/** Sets off the rules that wait for a day or a lesson, where there are any. */
async function fireRules() {
  const [countdowns, lessons] = clockTriggers.map(isAwaited)
  const wanted = `${today.value} ${useUserStore().userInfo?.id} ${countdowns} ${lessons}`
  if (read !== wanted) {
    const known = await Promise.all([
      !countdowns || useCountdownStore().openCountdownList(),
      !lessons || useScheduleStore().openScheduleList(),
    ])
    if (known.every(Boolean)) read = wanted
  }
  if (countdowns) useCountdownStore().checkCountdownReached()
  if (lessons) useScheduleStore().checkScheduleStart()
}

export default function followClock() {
  noticeOpened.join(openTold)
  reminderSet.join(() => void explainReminders())
  watch(
    () => useUserStore().isLogin,
    isLogin => isLogin && void listen(),
    { immediate: true },
  )
  userChanged.join(() => signedInUser() !== undefined && void listen())
  const isSignedIn = () => useUserStore().isLogin
  watch([minute, isSignedIn], () => isSignedIn() && void tellDue(), { immediate: true })
  // the rules come a moment after the start, or are made just now
  const awaited = clockTriggers.map(trigger => () => isAwaited(trigger))
  watch([minute, isSignedIn, ...awaited], () => isSignedIn() && void fireRules(), { immediate: true })
}
