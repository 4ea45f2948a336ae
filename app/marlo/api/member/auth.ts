/*
 * Covers logging in by password, SMS code, social account, mini program, QR code or as a guest,
 * along with registering, logging out and renewing a session. No call asks for a signed-in user.
 * Calls with a list of names take their values in that order, as in `socialLogin(type, code,
 * state)`. Renewing the token, signing a page's address and checking a QR code stay unseen, with
 * neither indicator nor error messages. The QR calls hang together by `loginId`, which both the
 * check and the confirmation send.
 */
import type { Session } from '#core/session'
import { fields, get, of, post } from '../table'

/** Every way into a session. The request client stores the session of each reply that carries one. */
export const AuthApi = {
  login: post('/member/auth/login', { body: fields, reply: of<Session>, loading: '登录中', toast: '登录成功' }),
  register: post('/member/auth/register', { body: fields, reply: of<Session>, loading: '注册中', toast: '注册成功' }),
  smsLogin: post('/member/auth/sms-login', { body: fields, reply: of<Session>, loading: '登录中', toast: '登录成功' }),
  sendSmsCode: post('/member/auth/send-sms-code', {
    body: ['mobile', 'scene'],
    loading: '发送中',
    toast: '发送成功',
  }),
  logout: post('/member/auth/logout'),
  refreshToken: post('/member/auth/refresh-token', {
    query: ['refreshToken'],
    reply: of<Session>,
    loading: false,
    silent: true,
  }),
  socialAuthRedirect: get('/member/auth/social-auth-redirect', {
    query: ['type', 'redirectUri'],
    loading: '登录中',
    toast: true,
  }),
  socialLogin: post('/member/auth/social-login', {
    body: ['type', 'code', 'state'],
    reply: of<Session>,
    loading: '登录中',
    toast: true,
  }),
  weixinMiniAppLogin: post('/member/auth/weixin-mini-app-login', {
    body: ['phoneCode', 'loginCode', 'state'],
    loading: '登录中',
    toast: '登录成功',
  }),
  createWeixinMpJsapiSignature: post('/member/auth/create-weixin-jsapi-signature', {
    query: ['url'],
    loading: false,
    silent: true,
  }),
  guestLogin: post('/member/auth/guest-login', { loading: '登录中', toast: '游客模式已开启' }),
  generateQrcode: post('/member/auth/generate-qrcode', { loading: '生成二维码中' }),
  checkQrcodeStatus: get('/member/auth/check-qrcode-status', { query: ['loginId'], loading: false, silent: true }),
  confirmQrcodeLogin: post('/member/auth/confirm-qrcode-login', {
    body: ['loginId'],
    loading: '登录中',
    toast: '登录成功',
  }),
  accountLogin: post('/member/auth/account-login', {
    body: ['account', 'password'],
    loading: '登录中',
    toast: '登录成功',
  }),
  univerifyLogin: post('/member/auth/univerify-login', {
    body: fields,
    reply: of<Session>,
    loading: '登录中',
    toast: '登录成功',
  }),
}

/**
 * `$api` collects default exports, so without this one `$api.auth` would be undefined.
 */
export default AuthApi
