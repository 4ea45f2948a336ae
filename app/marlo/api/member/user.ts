/*
 * Reads and changes the signed-in member. Loading the user happens unseen and gives up after ten
 * seconds. Changing the profile, claiming and deleting need a signed-in user, resetting a password
 * doesn't. Password changes, claims and deletion aren't offered again when nobody answered.
 */
import type { Session, User } from '#core/session'
import { del, fields, get, of, post, put } from '../table'

export const UserApi = {
  getUserInfo: get('/member/user/get', { reply: of<User>, loading: false, silent: true, timeout: 10_000 }),
  updateUser: put('/member/user/update', { body: fields, auth: true }),
  updateUserMobile: put('/member/user/update-mobile', { body: fields, auth: true, toast: '修改成功' }),
  updateUserPassword: put('/member/user/update-password', {
    body: fields,
    auth: true,
    toast: '修改成功',
    outcome: false,
  }),
  resetUserPassword: put('/member/user/reset-password', { body: fields, toast: '重置成功', outcome: false }),
  getContents: get('/member/user/contents', { reply: of<string[]>, loading: false, silent: true }),
  claim: post('/member/user/claim', { body: ['isMine'], reply: of<Session | null>, auth: true, outcome: false }),
  deleteAccount: del('/member/user/delete', { body: fields, auth: true, outcome: false }),
}

export default UserApi
