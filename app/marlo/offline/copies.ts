import type { Ref } from 'vue'
import { listOf } from '#core/value'
import { userChanged } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { onAppHide } from '@/phone/hooks'

const copies = new Map<string, { read: () => unknown; written: unknown; isWritten: () => void }>()

/**
 * Keeps a feature's copy of its records on the device. It is written when the app is left, and not before: with thousands
 * of records a slow phone stands still for almost half a second. What the copy lacks after a crash, the server has.
 */
export const keepCopy = (key: string, read: () => unknown, isWritten = () => {}) =>
  copies.set(key, { read, written: read(), isWritten })

/** How such a list is asked for: nobody has to wait for the answer, or to hear that there is none. */
export const remembered = { isKept: true, isUncovered: true } as const
/** For a list that is written only online, and is needed without a network too: it begins with the device's copy. */
export function rememberList(key: string, { list, setRecords }: { list: Ref; setRecords(records: unknown[]): void }) {
  setRecords(listOf(getStorageSync(key)))
  keepCopy(key, () => list.value)
}

onAppHide(() => {
  if (followUser()) return // another window let someone else in: what was here isn't his
  for (const [key, copy] of copies) {
    const value = copy.read()
    if (!value || value === copy.written) continue
    try {
      setStorageSync(key, value)
      copy.written = value
      copy.isWritten()
    } catch {} // a full device does without copies
  }
})
userChanged.join(() => copies.clear())
