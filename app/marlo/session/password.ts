import { type Fields, isOk } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import { UserApi } from '@/marlo/api/member/user'
import { isAnswered } from '@/marlo/offline/delivery'
import { toast } from '@/phone/feedback'

const calls = { change: UserApi.updateUserPassword, reset: UserApi.resetUserPassword }

/**
 * Takes a new password, and answers whether it holds or why not. With a lost answer its new session is lost, too, and the old
 * one is over: signing in with it tells, and brings one.
 */
export async function setPassword(how: keyof typeof calls, mobile: string, form: Fields & { password: string }) {
  const reply = await calls[how]({ ...form, mobile: how === 'reset' ? mobile : '' }, { isKept: true })
  if (reply) return reply
  const entry = await AuthApi.login({ mobile, password: form.password }, { silent: true })
  if (isOk(entry)) toast('密码已修改', { icon: 'success' })
  else if (isAnswered(entry)) toast('密码没有改，原来的仍然有效', { duration: 3000 })
  else toast('没有收到答复。下次登录请先试新密码，不行再用原来的', { duration: 5000 })
  return entry
}
