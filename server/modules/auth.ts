import { defaultNickname, type Lacking, type SmsScene, smsScenes } from '#core/session'
import { oneOf, text } from '../fields'
import { proveNumber } from '../member/claims'
import { outboxName, sendCode, useCodeBeside, useCodes } from '../member/codes'
import { ownDevice, rememberDevice } from '../member/devices'
import { hashPassword, isPassword } from '../member/passwords'
import { pledged } from '../member/pledges'
import { endSession, renewSession, startSession } from '../member/sessions'
import { countAccount, countCode, countFrom, countTry } from '../member/tries'
import { code, mobile, newPassword, secondCode, users, userWith } from '../member/users'
import type { Owner } from '../owner'
import { Refusal, refuse } from '../refusal'
import { routes } from '../routes'

/** Nobody can vouch for people who come this way: that takes an outside service. */
export const unsupported = { open: true, run: () => refuse('暂不支持这种登录方式，请用手机号登录') } as const

export function signIn(house: Owner, device: string, userId: number) {
  rememberDevice(house, userId, device)
  return startSession(house, userId)
}

const lacks: Lacking = 'code'
const tooOften = new Refusal('尝试次数过多，请同时输入短信验证码，或一小时后再试', 429, false, { lacks })

/** What the device was told of the account that it knows. */
const pledge = text(200)
type Account = Parameters<typeof users.create>[1] & { mobile: string }
/** A new one, or that which the server has lost. */
function openAccount(house: Owner, account: Account, pledge: string, dataDir: string) {
  const former = pledged(house, account.mobile, pledge, dataDir)
  const id = users.lostId(house, former?.id)
  return users.create(house, former && id ? { ...account, createTime: former.createTime } : account, id)
}

export default routes('/member/auth', {
  'POST /register': {
    open: true,
    body: {
      mobile: mobile.required,
      password: newPassword,
      nickname: text(30).named('昵称').or(defaultNickname),
      pledge,
    },
    prepare: async ({ house, address, device, dataDir, settings, body: { pledge, password, ...account } }) => {
      countAccount({ house, address, settings }) // whether it succeeds or not
      const hash = await hashPassword({ address }, password)
      return () => {
        if (userWith(house, account.mobile)) refuse('该手机号已注册，请直接登录')
        return signIn(house, device, openAccount(house, { ...account, password: hash }, pledge, dataDir))
      }
    },
  },

  'POST /login': {
    open: true,
    body: {
      mobile,
      username: mobile,
      password: text(100).named('密码').required,
      code: text(6).named('验证码'),
      pledge,
    },
    prepare: async ({ house, address, device, dataDir, settings, part, body }) => {
      const number = body.mobile || body.username || refuse('请填写手机号')
      const user = userWith(house, number)
      // the server was put back from a copy; it is told in few words, for it shows for a moment
      if (!user && pledged(house, number, body.pledge, dataDir)) refuse('请用这个手机号重新注册，记录会回来')
      const own = ownDevice(house, device, user)
      // strangers' wrong tries keep nobody out who brings a code as well
      if (body.code) await part(() => useCodeBeside(house, number, body.code))
      const counted = body.code
        ? []
        : [
            countFrom({ house, address, settings }, own, tooOften),
            countTry(house, `into ${number}${own}`, 10, tooOften),
          ]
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
    body: { mobile: mobile.required, code, secondCode, pledge },
    run: ({ house, address, device, dataDir, settings, body: { mobile, pledge, ...codes } }) => {
      const user = userWith(house, mobile)
      const own = ownDevice(house, device, user)
      const succeeded = countFrom({ house, address, settings }, own)
      useCodes({ house, dataDir }, mobile, 'smsLogin', codes, own)
      succeeded()
      if (!user) {
        countAccount({ house, address, settings })
        const account = { mobile, nickname: defaultNickname, proven: true }
        return signIn(house, device, openAccount(house, account, pledge, dataDir))
      }
      const isFirst = proveNumber(house, user.id, device)
      if (isFirst) users.update(house, user.id, { password: '' })
      const isPasswordDropped = isFirst && user.password !== ''
      const { isUnsure } = users.get(house, user.id)
      const toTell = { ...(isPasswordDropped && { isPasswordDropped }), ...(isUnsure && { isUnsure }) }
      return { ...signIn(house, device, user.id), ...toTell }
    },
  },

  'POST /send-sms-code': {
    open: true,
    body: { mobile, scene: oneOf(...Object.values(smsScenes)) },
    run: ({ user, house, address, dataDir, settings, body: { mobile, scene: number } }) => {
      const scene = (Object.keys(smsScenes) as SmsScene[]).find(name => smsScenes[name] === number)!
      countCode({ house, address, settings })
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
