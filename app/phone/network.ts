import { onAppShow } from './hooks'
import { listeners } from './listeners'

type NetworkType = 'wifi' | 'cellular' | 'unknown' | 'none'

/** Not every browser tells what the network is made of; each tells when there is none. */
function currentType(): NetworkType {
  if (typeof navigator === 'undefined') return 'unknown'
  if (navigator.onLine === false) return 'none'
  const type = connection()?.type
  return type === 'wifi' || type === 'cellular' ? type : 'unknown'
}
const connection = () => (navigator as { connection?: EventTarget & { type?: string } }).connection

export const networkType = async () => currentType()

const changed = listeners<[NetworkType]>()
let known: NetworkType | undefined
function ask() {
  const type = currentType()
  if (type === known) return
  known = type
  changed.call(type)
}

/** Calls `fn` with each new type; answers how to stop that. */
export function onNetworkChange(fn: (type: NetworkType) => unknown) {
  if (known === undefined && typeof window !== 'undefined') {
    known = currentType()
    addEventListener('online', ask)
    addEventListener('offline', ask)
    connection()?.addEventListener?.('change', ask)
    onAppShow(ask) // a sleeping app hears of no change
  }
  return changed.join(fn)
}
