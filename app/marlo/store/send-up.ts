import { signedInUser } from '@/marlo/session/session'
import { getStorageSync, removeStorageSync } from './storage'

/**
 * Earlier versions of the app kept some of a user's planning on the phone alone. `send` gives it to the server, and
 * answers whether that was taken: then it is gone from here.
 */
export async function sendUp(name: string, send: (kept: unknown) => Promise<boolean>) {
  const key = `tallora_${name}_${signedInUser()}`
  const kept = getStorageSync(key)
  if (kept !== undefined && (await send(kept))) removeStorageSync(key)
}
