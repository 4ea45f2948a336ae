import { AuthApi } from '@/marlo/api/member/auth'
import { loginRoute } from '@/marlo/helper/auth-guard'
import { useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'
import { relaunch } from '@/phone/nav'
import { forgetUser, isWaiting } from './device'
import { storedToken } from './session'

/**
 * The one way out, for every page; whoever taps it is asked by `useSignOut`. Whether the server hears of it or not, this
 * device forgets its user: only what waits to be sent stays, until he signs in again.
 */
export async function signOut(message = '已退出登录') {
  void AuthApi.logout({ silent: true, isKept: true, token: storedToken() })
  useUserStore().logout()
  forgetUser(isWaiting)
  toast(message, { icon: 'success' })
  await relaunch(loginRoute)
}

/** His account is closed: what was to be sent goes, too. */
export async function signOutForGood(message: string) {
  await signOut(message)
  forgetUser()
}
