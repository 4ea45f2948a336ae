import { defaultNickname, type Session, type SmsScene } from '#core/session'
import { flag } from '../fields'
import { contentsOf, keepAll, proveNumber } from '../member/claims'
import { checkCode, forgetNumber, useCodes } from '../member/codes'
import { forgetDevices, ownDevice, rememberDevice } from '../member/devices'
import { forget, leave } from '../member/leaving'
import { hashPassword } from '../member/passwords'
import { proof, prove } from '../member/proof'
import { endSessions, startSession } from '../member/sessions'
import { countFrom } from '../member/tries'
import { aboutUser, code, mobile, newPassword, secondCode, users, userWith } from '../member/users'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { type Call, routes } from '../routes'
import { signIn } from './auth'

const passwordChange = { code, secondCode, password: newPassword }

/**
 * Takes a password for the account of a number, with a code that was sent there. Whoever is signed in has to go, with all
 * his tokens; he who changes it gets new ones.
 */
async function setPassword(call: Call<unknown, typeof passwordChange, true>, scene: SmsScene, mobileOf: () => string) {
  const { user, house, address, device, body } = call
  const account = userWith(house, mobileOf())
  const own = ownDevice(house, device, account) || (user && user.id === account?.id ? String(user.id) : '')
  const succeeded = countFrom(call, own)
  const password = await hashPassword({ address, own }, body.password)
  return () => {
    const mobile = mobileOf()
    useCodes(call, mobile, scene, body, own)
    succeeded()
    const { id } = userWith(house, mobile) ?? refuse('验证码不正确')
    proveNumber(house, id, device)
    users.update(house, id, { password })
    endSessions(house, id)
    forgetDevices(house, id)
    rememberDevice(house, id, device)
    return user?.id !== id || startSession(house, id)
  }
}

/** Of calls whose answer isn't kept: it is a session, or its user is gone. */
const signedIn = (user: Owner | undefined) => user ?? refuse('请先登录', 401)

export default routes('/member/user', {
  'GET /get': { run: ({ user, house }) => aboutUser(house, user.id) },

  'PUT /update': {
    body: users.sent,
    run: ({ user, house, body }) => !!users.update(house, user.id, body),
  },

  'DELETE /delete': {
    open: true,
    body: proof,
    prepare: async call => {
      const user = signedIn(call.user)
      const { house, session, body, dataDir, part } = call
      if (users.get(house, user.id).password && !body.password) refuse('请输入登录密码')
      await part(await prove({ ...call, user }, 'deleteAccount'))
      for (const piece of leave(user, dataDir, session)) await part(piece)
      return () => forget(user, dataDir)
    },
  },

  /** What the account holds, in words: its user may not have written it. */
  'GET /contents': { run: ({ user }) => contentsOf(user) },

  /**
   * He says whether that is his. What isn't goes with the account that a stranger had made; he begins with one of his own,
   * whose session is the answer.
   */
  'POST /claim': {
    open: true,
    body: { isMine: flag.required },
    prepare: async call => {
      const user = signedIn(call.user)
      const { house, session, device, dataDir, part, body } = call
      const account = users.get(house, user.id)
      if (!account.isUnsure) refuse('这个账号已经确认过了')
      if (body.isMine) return () => keepAll(user)
      let begun: Session | undefined
      const beginAnew = () => {
        const { mobile } = account
        begun = signIn(house, device, users.create(house, { mobile, nickname: defaultNickname, proven: true }))
      }
      for (const piece of leave(user, dataDir, session, beginAnew)) await part(piece)
      return () => forget(user, dataDir) && begun
    },
  },

  'PUT /update-mobile': {
    body: { mobile: mobile.required, code, ...proof },
    prepare: async call => {
      const check = await prove(call, 'leaveMobile')
      const { user, house, dataDir, body } = call
      return () => {
        const accepted = [check(), checkCode(house, body.mobile, 'changeMobile', body.code, String(user.id))]
        const holder = userWith(house, body.mobile)
        if (holder && holder.id !== user.id) refuse('该手机号已被其他账号使用')
        for (const use of accepted) use()
        if (!holder) forgetNumber(house, users.get(house, user.id).mobile, dataDir)
        return !!users.update(house, user.id, { mobile: body.mobile, proven: true })
      }
    },
  },

  'PUT /update-password': {
    open: true,
    body: passwordChange,
    prepare: call => {
      const { id } = signedIn(call.user)
      return setPassword(call, 'changePassword', () => users.get(call.house, id).mobile)
    },
  },

  'PUT /reset-password': {
    open: true,
    body: { mobile: mobile.required, ...passwordChange },
    prepare: call => setPassword(call, 'resetPassword', () => call.body.mobile),
  },
})
