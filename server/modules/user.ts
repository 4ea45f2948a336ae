import type { SmsScene } from '#core/session'
import { checkCode, forgetNumber, useCode } from '../member/codes'
import { forgetDevices, ownDevice, rememberDevice } from '../member/devices'
import { forget, leave } from '../member/leaving'
import { hashPassword } from '../member/passwords'
import { proof, prove } from '../member/proof'
import { endSessions, startSession } from '../member/sessions'
import { countFrom } from '../member/tries'
import { aboutUser, code, mobile, newPassword, users, userWith } from '../member/users'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { type Call, routes } from '../routes'

const passwordChange = { code, password: newPassword }

/**
 * Takes a password for the account of a number, with a code that was sent there. Whoever is signed in has to go, with all
 * his tokens; he who changes it gets new ones.
 */
async function setPassword(call: Call<unknown, typeof passwordChange, true>, scene: SmsScene, mobileOf: () => string) {
  const { user, house, address, device, body } = call
  const own = ownDevice(house, device, userWith(house, mobileOf()))
  const succeeded = countFrom(call, own)
  const password = await hashPassword({ address, own }, body.password)
  return () => {
    const mobile = mobileOf()
    useCode(house, mobile, scene, body.code, own)
    succeeded()
    const { id } = userWith(house, mobile) ?? refuse('验证码不正确')
    users.update(house, id, { password, proven: true })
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

  'PUT /update-mobile': {
    body: { mobile: mobile.required, code, ...proof },
    prepare: async call => {
      const check = await prove(call, 'leaveMobile')
      const { user, house, dataDir, body } = call
      return () => {
        const accepted = [check(), checkCode(house, body.mobile, 'changeMobile', body.code)]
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
