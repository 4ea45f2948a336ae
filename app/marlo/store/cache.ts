import { accountChanged } from '@/marlo/seams'
import { onAppHide } from '@/phone/hooks'
import { setStorageSync } from './storage'

const waiting = new Map<string, () => unknown>()
let timer: ReturnType<typeof setTimeout> | undefined

function writeWaiting() {
  clearTimeout(timer)
  timer = undefined
  for (const [key, value] of waiting) {
    waiting.delete(key)
    try {
      setStorageSync(key, value())
    } catch {} // a full device does without caches
  }
}
onAppHide(writeWaiting)
accountChanged.join(() => waiting.clear())

/** Writes a feature's cache once things have settled, and at the latest when the app is left: long lists take a while. */
export function cacheSoon(key: string, value: () => unknown) {
  waiting.set(key, value)
  timer ??= setTimeout(writeWaiting, 1000)
}
