import { useSyncStore } from '@/marlo/store/sync'
import { networkType } from '@/phone/network'

/** Once "offline" is known, it holds until the network listener hears of a connection. */
export async function isOffline() {
  const sync = useSyncStore()
  if (sync.networkStatus === 'offline') return true
  try {
    const isNone = (await networkType()) === 'none'
    sync.setNetworkStatus(isNone ? 'offline' : 'online')
    return isNone
  } catch {
    return false
  }
}
