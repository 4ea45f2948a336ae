import type { SmsScene } from '#core/session'
import { dropUploads, files } from '../files'
import { kinds } from '../kinds'
import { takeLeave } from '../leaves'
import { useCode } from '../member/codes'
import { forgetDevices, ownDevice } from '../member/devices'
import { hashPassword } from '../member/passwords'
import { endOtherSessions } from '../member/sessions'
import { countFrom } from '../member/tries'
import { aboutUser, code, mobile, newPassword, users, userWith } from '../member/users'
import { refuse } from '../refusal'
import { forgetRoom } from '../room'
import { type Call, routes } from '../routes'

const passwordChange = { code, password: newPassword }

/** Takes a password for the account of a number, with a code that was sent there; whoever else is signed in has to go. */
async function setPassword(call: Call<unknown, typeof passwordChange, true>, scene: SmsScene, mobileOf: () => string) {
  const { user, house, address, device, session, body } = call
  const own = ownDevice(house, device, userWith(house, mobileOf()))
  const succeeded = countFrom(call, own)
  const password = await hashPassword(address, body.password)
  return () => {
    const mobile = mobileOf()
    useCode(house, mobile, scene, body.code, own)
    succeeded()
    const { id } = userWith(house, mobile) ?? refuse('验证码不正确')
    endOtherSessions(house, id, user?.id === id ? session : 0)
    return !!users.update(house, id, { password, proven: true })
  }
}

export default routes('/member/user', {
  'GET /get': { run: ({ user, house }) => aboutUser(house, user.id) },

  'PUT /update': {
    body: users.sent,
    run: ({ user, house, body }) => !!users.update(house, user.id, body),
  },

  'DELETE /delete': {
    open: true, // or the answer would be kept in the name of someone who is gone
    run: ({ user = refuse('请先登录', 401), house, dataDir }) => {
      const uploads = files.find(user).map(({ address }) => address)
      takeLeave(user)
      for (const kind of kinds.values()) kind.removeAll(user)
      endOtherSessions(house, user.id)
      forgetDevices(house, user.id)
      users.remove(house, user.id)
      forgetRoom(user)
      dropUploads(dataDir, uploads) // last: they don't come back if something before fails
      return true
    },
  },

  'PUT /update-mobile': {
    body: { mobile: mobile.required, code },
    run: ({ user, house, body: { mobile, code } }) => {
      useCode(house, mobile, 'changeMobile', code)
      const holder = userWith(house, mobile)
      if (holder && holder.id !== user.id) refuse('该手机号已被其他账号使用')
      return !!users.update(house, user.id, { mobile, proven: true })
    },
  },

  'PUT /update-password': {
    body: passwordChange,
    prepare: call => setPassword(call, 'changePassword', () => users.get(call.house, call.user.id).mobile),
  },

  'PUT /reset-password': {
    open: true,
    body: { mobile: mobile.required, ...passwordChange },
    prepare: call => setPassword(call, 'resetPassword', () => call.body.mobile),
  },
})
