// Whether there is a network at all: without one nobody waits for an answer.
import { useSyncStore } from '@/marlo/store/sync'
import { networkType } from '@/phone/network'

/** Asked each time: of a gap that was short enough no browser tells the end. */
export async function isOffline() {
  try {
    const isNone = (await networkType()) === 'none'
    useSyncStore().setNetworkStatus(isNone ? 'offline' : 'online')
    return isNone
  } catch {
    return false
  }
}
