import type { SmsScene } from '#core/session'
import { isMobile, smsScenes } from '#core/session'
import { fieldsOf, isOk, textOf } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import type { AuthPane } from '@/marlo/store/modal'
import { useModalStore } from '@/marlo/store/modal'
import { toast } from '@/phone/feedback'

/** Opens the sign-in popup, or switches it to another pane. */
export async function showAuthModal(pane: AuthPane = 'accountLogin') {
  useModalStore().auth = pane
}

export function closeAuthModal() {
  useModalStore().auth = ''
}

/** Nobody who has just signed in wants to be asked to. */
export function closeSignIn() {
  if (['accountLogin', 'smsLogin', 'resetPassword'].includes(useModalStore().auth)) closeAuthModal()
}

/** Seconds until another code may be asked for. */
export const smsWait = (scene: SmsScene, now = Date.now()) =>
  Math.max(0, Math.ceil((useModalStore().lastTimer[scene] + 60_000 - now) / 1000))

/** What the button that asks for a code says. */
export function getSmsTimer(scene: SmsScene, now = Date.now()) {
  const seconds = smsWait(scene, now)
  return seconds ? `${seconds}s` : '获取验证码'
}

/** Has a code sent; to the user's own number where none is given. Tells whether it is on its way. */
export async function getSmsCode(scene: SmsScene, mobile?: string) {
  if (mobile !== undefined && !isMobile(mobile)) {
    toast('请输入正确的手机号')
    return false
  }
  const reply = await AuthApi.sendSmsCode(mobile, smsScenes[scene])
  if (!isOk(reply)) return false
  const { outbox } = fieldsOf(reply.data)
  // no message reaches a phone
  if (outbox) toast(`发送成功，暂未接通短信，验证码在服务器的 ${textOf(outbox)} 里`, { duration: 5000 })
  useModalStore().lastTimer[scene] = Date.now()
  return true
}

let framesShown = 0
/** A page frame on screen can show the popup; where none is, signing in takes the login page. */
export const canShowAuthModal = () => framesShown > 0
export function frameShown() {
  framesShown++
  return () => {
    framesShown--
  }
}

/** The share sheet and the shortcut menu of the page on screen. */
export const showShareModal = () => show('share', true)
export const closeShareModal = () => show('share', false)
export const showMenuTools = () => show('menu', true)
export const closeMenuTools = () => show('menu', false)

function show(popup: 'share' | 'menu', isOpen: boolean) {
  useModalStore()[popup] = isOpen
}
