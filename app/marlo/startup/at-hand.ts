// A new phone soon has every list: an exam can be looked up in a hall without a network, though its page was never opened.
import type { DataType } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { textOf } from '#core/value'
import { kindOf } from '@/marlo/offline/kinds'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { onNetworkChange } from '@/phone/network'

/** The kinds whose lists the device was given. It goes with them, when the user or somebody else clears what can be had again. */
const key = 'tallora-at-hand-cache'
/** Before each list: what the user does comes first, and the copy of the last one has been written by then. */
const pause = () => new Promise(resolve => setTimeout(resolve, 1500))

let isRunning = false
async function fetchMissing() {
  const user = signedInUser()
  const there = new Set(textOf(getStorageSync(key)).split(','))
  const missing = [...declaredKinds.keys()].filter(kind => !there.has(kind)) as DataType[]
  if (isRunning || user === undefined || !missing.length) return
  isRunning = true
  try {
    await pause()
    for (const type of missing) {
      if (signedInUser() !== user) break
      const kind = await kindOf(type)
      if (kind && !(await kind.refresh())) break
      await pause()
      if (signedInUser() === user) setStorageSync(key, [...there.add(type)].join())
    }
  } catch {} // without an answer the network's return, or the next start, goes on
  isRunning = false
  if (signedInUser() !== user) await fetchMissing()
}

export default function keepAtHand() {
  void fetchMissing()
  userChanged.join(() => void fetchMissing())
  onNetworkChange(type => type !== 'none' && void fetchMissing())
}
