/*
 * Serves the sign-up, sign-in, code-sending and session routes. Registration, password sign-in and
 * code sign-in all end in `signIn`, which remembers the device and starts the session. The two
 * routes that work with passwords do the slow part in `prepare` and return a function that reads
 * the account again before it writes, since the account may have changed meanwhile. A call sent
 * again because its answer got lost is recognised through `unheard`, so that it gets a session
 * without using its code a second time.
 */
import { defaultNickname, type Lacking, type SmsScene, smsScenes } from '#core/session'
import { oneOf, text } from '../fields'
import { proveNumber } from '../member/claims'
import { outboxName, sendCode, useCodeBeside, useCodes, useOf } from '../member/codes'
import { ownDevice, rememberDevice } from '../member/devices'
import { hashPassword, isPassword } from '../member/passwords'
import { pledged } from '../member/pledges'
import { type Begun, endSession, renewSession, startSession, unheard } from '../member/sessions'
import { countAccount, countCode, countFrom, countTry } from '../member/tries'
import { code, mobile, newPassword, secondCode, users, userWith } from '../member/users'
import type { Owner } from '../owner'
import { Refusal, refuse } from '../refusal'
import { routes } from '../routes'
import { notice } from './notification'

/** Nobody can vouch for people who come this way: that takes an outside service. */
export const unsupported = { open: true, run: () => refuse('暂不支持这种登录方式，请用手机号登录') } as const

/**
 * `begun` ties the session to the call that started it, so that `unheard` can find it when the
 * call is repeated. A plain password sign-in that is no repeat goes without one.
 */
export function signIn(house: Owner, device: string, userId: number, begun?: Begun) {
  rememberDevice(house, userId, device)
  return startSession(house, userId, begun)
}

const passwordDropped = {
  type: 'SYSTEM',
  title: '之前设置的密码已停用',
  content: '这个手机号第一次通过验证，之前设置的密码没有验证过。可以在“账号安全”里设置新密码。',
} as const
/** By a code; whoever has to ask again is told the same. */
function signInByCode(house: Owner, device: string, userId: number, begun: Begun) {
  const { isPasswordDropped } = begun
  const { isUnsure } = users.get(house, userId)
  // Spreading false or undefined adds nothing, so a flag is in the answer only when it is true.
  const toTell = { ...(isPasswordDropped && { isPasswordDropped }), ...(isUnsure && { isUnsure }) }
  return { ...signIn(house, device, userId, begun), ...toTell }
}

/**
 * Also handed to `countTry` in the register route, so too many tries there are worded like a wrong
 * password: the number is taken.
 */
const taken = new Refusal('该手机号已注册，请直接登录')
const lacks: Lacking = 'code'
/**
 * `lacks` names what would help: a login that brings a code as well skips both counters.
 */
const tooOften = new Refusal('尝试次数过多，请同时输入短信验证码，或一小时后再试', 429, false, { lacks })

/** What the device was told of the account that it knows. */
const pledge = text(200)
/**
 * The number is mandatory here because `openAccount` looks for the former account by it.
 */
type Account = Parameters<typeof users.create>[1] & { mobile: string }
/** A new one, or that which the server has lost. */
function openAccount(house: Owner, account: Account, pledge: string, dataDir: string) {
  const former = pledged(house, account.mobile, pledge, dataDir)
  // The creation time is carried over only together with the old id. With no former account, or no
  // id to give back, the account starts as a new one.
  const id = users.lostId(house, former?.id)
  return users.create(house, former && id ? { ...account, createTime: former.createTime } : account, id)
}

export default routes('/member/auth', {
  'POST /register': {
    open: true,
    body: {
      mobile: mobile.required,
      password: newPassword,
      nickname: text(30).named('昵称'),
      pledge,
    },
    prepare: async ({ house, address, device, dataDir, settings, body: { pledge, password, mobile, ...body } }) => {
      countAccount({ house, address, settings }) // whether it succeeds or not
      const nickname = body.nickname.trim() || defaultNickname
      const hash = await hashPassword({ address }, password)
      const call = 'register'
      const known = userWith(house, mobile)
      // Set only when the number has an account and a register call for it went unheard. Otherwise
      // the function returned below opens the account or refuses.
      const before = known && unheard(house, known.id, call)
      if (!before)
        return () => {
          // Hashing took time, and two registrations for one number may both have found it free
          // before; the second one has to stop here.
          if (userWith(house, mobile)) throw taken
          const id = openAccount(house, { mobile, nickname, password: hash }, pledge, dataDir)
          return signIn(house, device, id, { call, sentAt: house.at })
        }
      // he had no answer, and brings the same password again: he could sign in by it as well
      const succeeded = countTry(house, `into ${mobile}`, 10, taken)
      const isRight = await isPassword({ address }, password, known.password)
      return () => {
        // The stored hash must still be the one that was compared, or a password changed during
        // the check would let the old one in.
        if (!isRight || users.get(house, known.id).password !== known.password) throw taken
        succeeded()
        // The repeat may bring another nickname, and the latest counts; the password is the same
        // one, so it stays.
        users.update(house, known.id, { nickname })
        return signIn(house, device, known.id, before)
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
      const call = useOf(device, number, 'passwordLogin', body.code)
      // The unheard session is looked for first: a repeated call brings a code that its first
      // sending has already used up.
      let begun = user && unheard(house, user.id, call)
      if (body.code && !begun) begun = { call, sentAt: await part(() => useCodeBeside(house, number, body.code)) }
      // Without a code the try counts twice, by where it comes from and by the account aimed at.
      // `own` is part of the second key, so its different values don't share their ten tries.
      const counted = body.code
        ? []
        : [
            countFrom({ house, address, settings }, own, tooOften),
            countTry(house, `into ${number}${own}`, 10, tooOften),
          ]
      // Runs without a user too, on an undefined hash; a missing account and a wrong password then
      // end in the same refusal.
      const isRight = await isPassword({ address, own }, body.password, user?.password)
      return () => {
        // it may have been taken away while it was checked
        if (!user || !isRight || users.get(house, user.id).password !== user.password) refuse('手机号或密码不正确')
        for (const succeeded of counted) succeeded()
        return signIn(house, device, user.id, begun)
      }
    },
  },

  'POST /sms-login': {
    open: true,
    body: { mobile: mobile.required, code, secondCode, pledge },
    run: ({ house, address, device, dataDir, settings, body: { mobile, pledge, ...codes } }) => {
      const user = userWith(house, mobile)
      const call = useOf(device, mobile, 'smsLogin', codes.code)
      const before = user && unheard(house, user.id, call)
      // Has to come before `useCodes`, which would be given a code that is already used.
      if (before) return signInByCode(house, device, user.id, before)
      const own = ownDevice(house, device, user)
      // Counted before the code is tried; `succeeded` is reached only if `useCodes` returns.
      const succeeded = countFrom({ house, address, settings }, own)
      const sentAt = useCodes({ house, dataDir }, mobile, 'smsLogin', codes, own)
      succeeded()
      // The code has just proven the number, so the account is opened as proven and without a
      // password. Creation is counted only here, after the code was accepted, whereas registering
      // counts at once.
      if (!user) {
        countAccount({ house, address, settings })
        const account = { mobile, nickname: defaultNickname, proven: true }
        return signIn(house, device, openAccount(house, account, pledge, dataDir), { call, sentAt })
      }
      // Whoever set the password before this first proof had not shown that the number was his, so
      // it is dropped. `user` was read before the update and still tells whether there was one.
      const isFirst = proveNumber(house, user.id, device)
      if (isFirst) users.update(house, user.id, { password: '' })
      const isPasswordDropped = isFirst && user.password !== ''
      if (isPasswordDropped) notice(house, user.id, passwordDropped)
      return signInByCode(house, device, user.id, { call, sentAt, isPasswordDropped })
    },
  },

  'POST /send-sms-code': {
    open: true,
    body: { mobile, scene: oneOf(...Object.values(smsScenes)) },
    run: call => {
      const { user, house, address, dataDir, settings } = call
      const { mobile, scene: number } = call.body
      void call.device // gives a new one its cookie now: the answer to its first sign-in may get lost
      // `oneOf` lets through only numbers that are in `smsScenes`, so the search finds a name and
      // the `!` holds.
      const scene = (Object.keys(smsScenes) as SmsScene[]).find(name => smsScenes[name] === number)!
      countCode({ house, address, settings })
      // A function, so that a missing number is refused only in the scenes that use the one sent.
      // Of the scenes for signed-in users, `changeMobile` does; the rest go to the number stored
      // with the account.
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
      // Signing out without a session is no error and answers true as well.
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
