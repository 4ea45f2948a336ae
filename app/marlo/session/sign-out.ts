import { AuthApi } from '@/marlo/api/member/auth'
import { loginRoute } from '@/marlo/helper/auth-guard'
import { resetPrivacyUnlock } from '@/marlo/service/profile-settings'
import { useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'
import { relaunch } from '@/phone/nav'
import { putAside } from './device'
import { lastUser, storedToken } from './session'

/** The one way out, for every page. Whether the server hears of it or not, this device forgets the session. */
export async function signOut(message = '已退出登录') {
  const user = lastUser()
  void AuthApi.logout({ silent: true, isKept: true, token: storedToken() })
  useUserStore().logout()
  resetPrivacyUnlock()
  if (user !== undefined) putAside(user, ['tallora-profile-bio'])
  toast(message, { icon: 'success' })
  await relaunch(loginRoute)
}
