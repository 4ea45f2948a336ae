// Whether there is a network at all: without one nobody waits for an answer.
import { useSyncStore } from '@/marlo/store/sync'
import { networkType } from '@/phone/network'

/** Asked each time: when the network was gone for a moment only, browsers don't tell that it is back. */
export async function isOffline() {
  try {
    const isNone = (await networkType()) === 'none'
    useSyncStore().setNetworkStatus(isNone ? 'offline' : 'online')
    return isNone
  } catch {
    return false
  }
}
