import { redirectToLogin } from '@/marlo/helper/auth-guard'
import { canShowAuthModal, showAuthModal } from '@/marlo/helper/modal'
import { giveToRequests } from '@/marlo/request/app'
import { accountClosed } from '@/marlo/seams'
import { useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'
import { followUser } from './device'
import {
  expiryState,
  isGuest,
  lastUser,
  pendingRenewal,
  renewSession,
  storedRefreshToken,
  storedToken,
} from './session'

/** In the popup of the page on screen; where that has none, on the page for it. */
function askToSignIn() {
  if (canShowAuthModal()) void showAuthModal()
  else void redirectToLogin()
}

/** Calls are made under the stored session from here on: the app's first step. */
export function signRequests() {
  accountClosed.join(async () => (await import('./sign-out')).signOutForGood('账号已注销，这台设备上的内容已删除'))
  giveToRequests({
    followUser,
    user: lastUser,
    isSignedIn: () => storedToken() !== '' && !isGuest(),
    askToSignIn,
    token: storedToken,
    async freshToken() {
      if (expiryState() === 'expired') await renewSession()
      return storedToken()
    },
    pendingRenewal,
    renew: renewSession,
    sessionBegan({ accessToken, refreshToken, expiresTime, userId }, renewedWith = storedRefreshToken()) {
      // a renewal that comes after the user has signed out, or another one in, brings nobody back
      if (renewedWith !== storedRefreshToken()) return
      useUserStore().setToken(accessToken, refreshToken, expiresTime, userId)
    },
    async mayMakeAnother(url) {
      const service = await import('@/marlo/service/outcomes').catch(() => undefined)
      return service ? service.mayMakeAnother(url) : true // without a line it doesn't go out either
    },
    sessionRefused(token, isTold) {
      if (token !== storedToken()) return // another session has taken its place meanwhile
      if (token) {
        useUserStore().setToken()
        toast('您的登陆已过期')
      } else if (!isTold) return
      if (token) void redirectToLogin()
      else askToSignIn()
    },
  })
}
