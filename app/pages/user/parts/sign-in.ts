import { loginRoute } from '@/marlo/helper/auth-guard'
import { router } from '@/marlo/router'
import { useUserStore } from '@/marlo/store/user'
import { dialog } from '@/phone/feedback'

/** Whether someone is signed in; who isn't can go and do that. */
export async function checkSignIn(content = '该功能需要登录后使用，是否前往登录？') {
  if (useUserStore().isLogin) return true
  if (await dialog({ title: '需要登录', content })) router.go(loginRoute)
  return false
}
