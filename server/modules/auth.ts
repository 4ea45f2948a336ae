import { type SmsScene, smsScenes } from '#core/session'
import { oneOf, text } from '../fields'
import { outboxName, sendCode, useCode } from '../member/codes'
import { forgetDevices, ownDevice, rememberDevice } from '../member/devices'
import { hashPassword, isPassword } from '../member/passwords'
import { endSession, endSessions, renewSession, startSession } from '../member/sessions'
import { countFrom, countTry } from '../member/tries'
import { code, mobile, newPassword, users, userWith } from '../member/users'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { routes } from '../routes'

const defaultNickname = '澄序记用户'

/** Nobody can vouch for people who come this way: that takes an outside service. */
export const unsupported = { open: true, run: () => refuse('暂不支持这种登录方式，请用手机号登录') } as const

function signIn(house: Owner, device: string, userId: number) {
  rememberDevice(house, userId, device)
  return startSession(house, userId)
}

export default routes('/member/auth', {
  'POST /register': {
    open: true,
    body: { mobile: mobile.required, password: newPassword, nickname: text(30).named('昵称').or(defaultNickname) },
    prepare: async ({ house, address, device, settings, body: { mobile, nickname, password } }) => {
      countFrom({ house, address, settings }) // whether it succeeds or not: nobody needs many accounts
      const hash = await hashPassword({ address }, password)
      return () => {
        if (userWith(house, mobile)) refuse('该手机号已注册，请直接登录')
        return signIn(house, device, users.create(house, { mobile, nickname, password: hash }))
      }
    },
  },

  'POST /login': {
    open: true,
    body: { mobile, username: mobile, password: text(100).named('密码').required, code: text(6).named('验证码') },
    prepare: async ({ house, address, device, settings, part, body }) => {
      const number = body.mobile || body.username || refuse('请填写手机号')
      const user = userWith(house, number)
      const own = ownDevice(house, device, user)
      // strangers' wrong tries keep nobody out who brings a code as well
      if (body.code) await part(() => useCode(house, number, 'passwordLogin', body.code))
      const advice = '请同时输入短信验证码，或一小时后再试'
      const counted = body.code
        ? []
        : [countFrom({ house, address, settings }, own, advice), countTry(house, `into ${number}${own}`, 10, advice)]
      const isRight = await isPassword({ address, own }, body.password, user?.password)
      return () => {
        // it may have been taken away while it was checked
        if (!user || !isRight || users.get(house, user.id).password !== user.password) refuse('手机号或密码不正确')
        for (const succeeded of counted) succeeded()
        return signIn(house, device, user.id)
      }
    },
  },

  'POST /sms-login': {
    open: true,
    body: { mobile: mobile.required, code },
    run: ({ house, address, device, settings, body: { mobile, code } }) => {
      const user = userWith(house, mobile)
      const own = ownDevice(house, device, user)
      const succeeded = countFrom({ house, address, settings }, own)
      useCode(house, mobile, 'smsLogin', code, own)
      if (!user) return signIn(house, device, users.create(house, { mobile, nickname: defaultNickname, proven: true }))
      succeeded()
      if (!user.proven) {
        // whoever registered the number may have been someone else
        users.update(house, user.id, { password: '', proven: true })
        endSessions(house, user.id)
        forgetDevices(house, user.id)
      }
      const isPasswordDropped = !user.proven && user.password !== ''
      return { ...signIn(house, device, user.id), ...(isPasswordDropped && { isPasswordDropped }) }
    },
  },

  'POST /send-sms-code': {
    open: true,
    body: { mobile, scene: oneOf(...Object.values(smsScenes)) },
    run: ({ user, house, address, dataDir, body: { mobile, scene: number } }) => {
      const scene = (Object.keys(smsScenes) as SmsScene[]).find(name => smsScenes[name] === number)!
      countTry(house, `codes to ${address}`, 100)
      const needed = () => mobile || refuse('请填写手机号')
      if (scene === 'smsLogin') sendCode(house, needed(), scene, dataDir)
      // the answer doesn't tell whether the number has an account
      else if (scene === 'resetPassword' || scene === 'passwordLogin')
        sendCode(house, needed(), scene, userWith(house, mobile) && dataDir)
      else if (!user) refuse('请先登录', 401)
      else sendCode(house, scene === 'changeMobile' ? needed() : users.get(house, user.id).mobile, scene, dataDir)
      return { outbox: outboxName }
    },
  },

  'POST /refresh-token': {
    open: true,
    query: { refreshToken: text(200) },
    run: ({ house, query }) => renewSession(house, query.refreshToken),
  },

  'POST /logout': {
    open: true,
    forgets: true,
    run: ({ house, session }) => {
      if (session) endSession(house, session)
      return true
    },
  },

  'POST /univerify-login': unsupported,
  'POST /social-login': unsupported,
  'POST /guest-login': unsupported,
  'POST /generate-qrcode': unsupported,
  'GET /check-qrcode-status': unsupported,
  'POST /confirm-qrcode-login': unsupported,
})
