// The stored session: who is signed in on this device, and how an expiring session is renewed.
import type { Ended, Session } from '#core/session'
import { fieldsOf, type Id, isOk, sameId, textOf } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import { accountClosed } from '@/marlo/seams'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'

const sessionKeys = ['token', 'refresh-token', 'token-expire-time', 'is_guest', 'guest_id']

export const storedToken = () => textOf(getStorageSync('token'))
/** What renews the session; another one after each renewal. */
export const storedRefreshToken = () => textOf(getStorageSync('refresh-token'))

/** Who signed in last on this device; stays after the session has ended. */
export function lastUser(): Id | undefined {
  const id = getStorageSync('user-id')
  return typeof id === 'number' || typeof id === 'string' ? id : undefined
}
/** Whom this window works for. Another window of the app may have signed in someone else since. */
let mine = lastUser()
export function isOvertaken() {
  mine ??= lastUser() // the first user of the device may have signed in through another window
  return !sameId(mine, lastUser())
}
export const workForLastUser = () => {
  mine = lastUser()
}
/** Whose session is stored: known without a network too. */
export const signedInUser = () => (storedToken() && !isGuest() ? lastUser() : undefined)

export const isGuest = () => Boolean(getStorageSync('is_guest')) || storedToken().startsWith('guest_')

/** A token within 30 seconds of its end counts as expired; without a stored time nobody knows. */
export function expiryState(now = Date.now()): 'unknown' | 'fresh' | 'expired' {
  const expires = Number(getStorageSync('token-expire-time'))
  if (!expires) return 'unknown'
  return expires > now + 30_000 ? 'fresh' : 'expired'
}

export function storeSession(session: Pick<Session, 'accessToken'> & Partial<Session>) {
  if (session.userId) {
    setStorageSync('user-id', session.userId)
    workForLastUser()
  }
  setStorageSync('refresh-token', session.refreshToken ?? '')
  if (session.expiresTime) setStorageSync('token-expire-time', session.expiresTime)
  else removeStorageSync('token-expire-time')
  setStorageSync('token', session.accessToken) // last: with it, other windows take the user for signed in
}

export const dropSession = () => sessionKeys.forEach(removeStorageSync)

let renewal: Promise<'renewed' | 'refused' | 'unanswered'> | undefined

/** The renewal under way, if there is one: until it ends the stored token is an old one. */
export const pendingRenewal = () => renewal

/** Renews the session once for all who ask meanwhile. Only the server's own word counts as a refusal. */
export function renewSession() {
  renewal ??= renew().finally(() => {
    renewal = undefined
  })
  return renewal
}

async function renew() {
  const refreshToken = storedRefreshToken()
  if (!refreshToken) return 'refused'
  // the request client stores the new session when it sees the reply
  const reply = await AuthApi.refreshToken(refreshToken, { timeout: 10_000 })
  if (isOk(reply) && reply.data?.accessToken) return 'renewed'
  if (storedRefreshToken() !== refreshToken) return 'renewed' // another tab was first
  if (!reply || reply.code !== 401) return 'unanswered'
  if ((fieldsOf(reply.data) as Partial<Ended>).isClosed) accountClosed.run()
  return 'refused'
}
