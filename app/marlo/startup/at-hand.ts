// A new phone soon has every list: an exam can be looked up in a hall without a network, though its page was never opened.
import { watch } from 'vue'
import type { DataType } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { textOf } from '#core/value'
import { writeCopies } from '@/marlo/offline/copies'
import { kindOf } from '@/marlo/offline/kinds'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { useUserStore } from '@/marlo/store/user'
import { onNetworkChange } from '@/phone/network'
import { whenIdle } from '@/phone/rest'

/** The kinds whose lists the device was given. It goes with them, when the user or somebody else clears what can be had again. */
const key = 'tallora-at-hand-cache'
/** Of these one has thousands some day, and their pages would wait longest: they come first. */
const long: DataType[] = ['task', 'account', 'habitCheckIn', 'diary', 'memo', 'block']

let isRunning = false
async function fetchMissing() {
  const user = signedInUser()
  const there = new Set(textOf(getStorageSync(key)).split(','))
  const all = new Set([...long, ...(declaredKinds.keys() as Iterable<DataType>)])
  const missing = [...all].filter(kind => !there.has(kind))
  if (isRunning || user === undefined || !missing.length) return
  isRunning = true
  try {
    await whenIdle(5000) // the start comes first
    for (const type of missing) {
      await whenIdle(1000) // who goes on tapping has all of them within a minute, too
      if (signedInUser() !== user) break
      const kind = await kindOf(type)
      if (kind && !(await kind.openList({ silent: true }))) break
      void writeCopies().then(() => signedInUser() === user && setStorageSync(key, [...there.add(type)].join()))
    }
  } catch {} // without an answer the network's return, or the next start, goes on
  isRunning = false
  if (signedInUser() !== user) await fetchMissing()
}

export default function keepAtHand() {
  void import('@/marlo/page/edit').catch(() => {}) // it comes with all that several features use
  watch(
    () => useUserStore().isLogin,
    isLogin => isLogin && void fetchMissing(),
    { immediate: true },
  )
  userChanged.join(() => void fetchMissing()) // somebody else, without a moment in which nobody was
  onNetworkChange(type => type !== 'none' && void fetchMissing())
}
