// The server's clock, as far as this device knows it: what two devices wrote is dated by the same one.
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora_clock_offset'
const offset = () => Number(getStorageSync(key)) || 0

export const serverNow = () => Date.now() + offset()

/** An answer tells the time only as exactly as it took: what is known stays until one contradicts it. */
export function hearServerTime(serverTime: string | null, askedAt: number) {
  const now = Date.now()
  const lasted = now - askedAt
  const heard = Number(serverTime) - (askedAt + lasted / 2)
  if (!serverTime || Number.isNaN(heard) || lasted < 0 || Math.abs(heard - offset()) <= lasted / 2 + 1) return
  setStorageSync(key, Math.round(heard))
}
