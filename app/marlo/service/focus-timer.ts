// The focus timer ends on whatever page one is, and after a restart too.
import { type WatchHandle, watch } from 'vue'
import { type FocusSession, focusEnd, focusEndsAt, focusGrace, focusLeft } from '#core/focus'
import { normalizeNotification } from '#core/notification'
import { serverNow } from '@/marlo/offline/clock'
import { userChanged } from '@/marlo/seams'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'
import { vibrate } from '@/phone/feedback'
import { isListening, show } from './reminders'

const runsKey = 'tallora-focus-runs'
let following: Promise<WatchHandle> | undefined
let ending: ReturnType<typeof setTimeout> | undefined
userChanged.join(() => {
  clearTimeout(ending)
  void following?.then(stop => stop())
  following = undefined
})

const focusStore = async () => (await import('@/marlo/store/focus')).useFocusStore()

async function end(session: FocusSession) {
  // phones stop the timers of an app that nobody sees: by then the server may have told it
  const isTold = isListening() && serverNow() > focusEndsAt(session) + focusGrace
  if (!isTold) {
    vibrate([300, 200, 300])
    show([normalizeNotification({ type: 'FOCUS', ...focusEnd(session) })])
  }
  await (await focusStore()).completeFocusSession(session.id)
}

async function watchSession() {
  const store = await focusStore()
  return watch(
    () => store.activeSession,
    session => {
      clearTimeout(ending)
      if (!session?.isActive) return removeStorageSync(runsKey)
      setStorageSync(runsKey, true)
      ending = setTimeout(end, focusLeft(session, serverNow()), session)
    },
    { immediate: true },
  )
}
/** Whoever shows a session has its end followed from then on. */
export const followFocus = () => void (following ??= watchSession())

/** Where one ran when the app was closed. */
export async function resumeFocus() {
  if (!getStorageSync(runsKey)) return
  await (await focusStore()).openFocusList()
  followFocus()
}
