import { userChanged } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { setStorageSync } from '@/marlo/store/storage'
import { onAppHide } from '@/phone/hooks'

const waiting = new Map<string, () => unknown>()
let timer: ReturnType<typeof setTimeout> | undefined

function writeWaiting() {
  clearTimeout(timer)
  timer = undefined
  if (followUser()) return // another window let someone else in: what waits here isn't his
  for (const [key, value] of waiting) {
    waiting.delete(key)
    try {
      setStorageSync(key, value())
    } catch {} // a full device does without caches
  }
}
onAppHide(writeWaiting)
userChanged.join(() => waiting.clear())

/**
 * Writes a feature's cache when nothing has changed for a while, and at the latest when the app is left: with thousands
 * of records a slow phone stands still for almost half a second.
 */
export function cacheSoon(key: string, value: () => unknown) {
  waiting.set(key, value)
  clearTimeout(timer)
  timer = setTimeout(writeWaiting, 10_000)
}
