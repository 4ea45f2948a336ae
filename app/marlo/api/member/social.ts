/*
 * Binds and unbinds social accounts by type, lists subscription templates and asks for mini
 * program codes.
 */
import { del, get, post } from '../table'

export const SocialUserApi = {
  getSocialUser: get('/member/social-user/get', { query: ['type'], loading: false }),
  socialBind: post('/member/social-user/bind', {
    body: ['type', 'code', 'state'],
    loading: '绑定中',
    toast: '绑定成功',
  }),
  socialUnbind: del('/member/social-user/unbind', { body: ['type', 'openid'], loading: false }),
  getSubscribeTemplateList: get('/member/social-user/get-subscribe-template-list', { loading: false, silent: true }),
  getWxaQrcode: post('/member/social-user/wxa-qrcode', {
    body: ['path', 'scene'],
    // Added after the caller's `path` and `scene`, so every request for a code carries it.
    sends: given => ({ ...given, checkPath: false }),
    outcome: false,
  }),
}

export default SocialUserApi
