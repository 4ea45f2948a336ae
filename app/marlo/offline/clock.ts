// The server's clock, as far as this device knows it: what two devices wrote is dated by the same one.
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora_clock_offset'
const offset = () => Number(getStorageSync(key)) || 0

export const serverNow = () => Date.now() + offset()

/** An answer tells the time only as exactly as it took: what is known stays until one contradicts it. */
export function hearServerTime(told: string | null, askedAt: number) {
  const now = Date.now()
  const taken = now - askedAt
  const heard = Number(told) - (askedAt + taken / 2)
  if (!told || Number.isNaN(heard) || taken < 0 || Math.abs(heard - offset()) <= taken / 2 + 1) return
  setStorageSync(key, Math.round(heard))
}
