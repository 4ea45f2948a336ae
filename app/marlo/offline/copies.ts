import { userChanged } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { setStorageSync } from '@/marlo/store/storage'
import { onAppHide } from '@/phone/hooks'

const copies = new Map<string, { read: () => unknown; written: unknown }>()

/**
 * Keeps a feature's copy of its records on the device. It is written when the app is left, and not before: with thousands
 * of records a slow phone stands still for almost half a second. What the copy lacks after a crash, the server has.
 */
export const keepCopy = (key: string, read: () => unknown) => copies.set(key, { read, written: read() })

onAppHide(() => {
  if (followUser()) return // another window let someone else in: what was here isn't his
  for (const [key, copy] of copies) {
    const value = copy.read()
    if (!value || value === copy.written) continue
    try {
      setStorageSync(key, value)
      copy.written = value
    } catch {} // a full device does without copies
  }
})
userChanged.join(() => copies.clear())
