import { dropUploads, files } from '../files'
import { kinds } from '../kinds'
import { useCode } from '../member/codes'
import { forgetDevices, ownDevice } from '../member/devices'
import { hashPassword } from '../member/passwords'
import { endOtherSessions } from '../member/sessions'
import { countFrom } from '../member/tries'
import { aboutUser, code, mobile, newPassword, users, userWith } from '../member/users'
import { refuse } from '../refusal'
import { forgetRoom } from '../room'
import { routes } from '../routes'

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
      for (const kind of kinds.values()) kind.clear(user)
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
    body: { code, password: newPassword },
    prepare: async ({ user, house, address, device, settings, session, body }) => {
      const own = ownDevice(house, device, user)
      const succeeded = countFrom({ house, address, settings }, own)
      const password = await hashPassword(address, body.password)
      return () => {
        useCode(house, users.get(house, user.id).mobile, 'changePassword', body.code, own)
        succeeded()
        endOtherSessions(house, user.id, session)
        return !!users.update(house, user.id, { password, proven: true })
      }
    },
  },

  'PUT /reset-password': {
    open: true,
    body: { mobile: mobile.required, code, password: newPassword },
    prepare: async ({ user, house, address, device, settings, session, body }) => {
      const own = ownDevice(house, device, userWith(house, body.mobile))
      const succeeded = countFrom({ house, address, settings }, own)
      const password = await hashPassword(address, body.password)
      return () => {
        useCode(house, body.mobile, 'resetPassword', body.code, own)
        succeeded()
        const { id } = userWith(house, body.mobile) ?? refuse('验证码不正确')
        endOtherSessions(house, id, user?.id === id ? session : 0)
        return !!users.update(house, id, { password, proven: true })
      }
    },
  },
})
