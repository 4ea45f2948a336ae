// Decides whether a write has to wait in the change queue.
import type { Change } from '#core/change'
import { isRecord } from '#core/value'
import { useSyncStore } from '@/marlo/store/sync'
import { networkType } from '@/phone/network'

/** Once "offline" is known, it holds until the network listener hears of a connection. */
export async function getNetworkStatus() {
  const sync = useSyncStore()
  if (sync.networkStatus === 'offline') return 'offline'
  try {
    sync.setNetworkStatus((await networkType()) === 'none' ? 'offline' : 'online')
    return sync.networkStatus
  } catch {
    return 'online'
  }
}

export const networkErrorKeywords = [
  'network',
  'offline',
  'timeout',
  'request:fail',
  'request failed',
  'fetch',
  'socket',
  'econn',
  'refused',
  'abort',
]

export function isNetworkError(error: unknown) {
  const { message, errMsg, data } = isRecord(error) || error instanceof Error ? (error as Record<string, unknown>) : {}
  const texts = [message, errMsg, isRecord(data) && data.msg, isRecord(error) ? '' : error]
  const text = texts.filter(Boolean).join(' ').toLowerCase()
  return networkErrorKeywords.some(word => text.includes(word))
}

/** Hands the change to the queue when the device is offline, or when the error of a first try was the network's. */
export async function enqueueIfOffline(enqueue: (change: Change) => unknown, change: Change, error?: unknown) {
  const waits = (await getNetworkStatus()) === 'offline' || (Boolean(error) && isNetworkError(error))
  if (waits) await enqueue(change)
  return waits
}
