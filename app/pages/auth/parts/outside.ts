// Sign-in through services outside the app; only devices that offer them load this.
// Each way answers a session, or why there is none, in words for the user; an empty text needs no words.
import type { Session } from '#core/session'
import { fieldsOf } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import { env } from '@/marlo/config'
import { setStorageSync } from '@/marlo/store/storage'
import { authorize, callCloud, oneTap } from '@/phone/providers'

type Outcome = Session | string

const wechatAccount = 32
const withoutSlashes = (address: string) => address.replace(/\/+$/, '')
const firstText = (...values: unknown[]) => values.find(value => typeof value === 'string' && value !== '')

const isSession = (data: unknown): data is Session => typeof fieldsOf(data).accessToken === 'string'
function outcomeOf(reply: unknown, failure: string): Outcome {
  const { code, data, msg, message } = fieldsOf(reply)
  return code === 0 && isSession(data) ? data : String(firstText(msg, message) ?? failure)
}

export async function signInByWechat(): Promise<Outcome> {
  try {
    const reply = await AuthApi.socialLogin(wechatAccount, await authorize('wechat'), 'app')
    const outcome = outcomeOf(reply, '微信登录失败')
    if (typeof outcome !== 'string' && outcome.openid) setStorageSync('openid', outcome.openid)
    return outcome
  } catch (error) {
    console.error('[微信登录]', error)
    return String(firstText(fieldsOf(error).message) ?? '微信授权失败')
  }
}

/** Whether the carrier can confirm this phone's number. */
export async function prepareOneTap() {
  try {
    await oneTap.prepare()
    console.info('[一键登录] 可用')
    return true
  } catch (error) {
    console.warn('[一键登录] 不可用', error)
    return false
  }
}

const agreement = (title: string, type: string) => ({
  title,
  url: `${withoutSlashes(env.webBaseUrl)}/#/pages/public/protocol?type=${type}`,
})

/** The carrier's sheet is drawn by the platform, which knows no style sheet. */
const sheet = () => ({
  fullScreen: false,
  backgroundColor: '#FFFFFF',
  icon: { path: '/icons/app-1024.png', width: '64px', height: '64px' },
  authButton: {
    title: '本机号码一键登录',
    normalColor: '#1677FF',
    highlightColor: '#0F66F1',
    disabledColor: '#A5C9FF',
    textColor: '#FFFFFF',
    borderRadius: '24px',
  },
  otherLoginButton: { visible: true, title: '其他登录方式', backgroundColor: 'transparent' },
  privacyTerms: {
    defaultCheckBoxState: true,
    prefix: '我已阅读并同意',
    suffix: '并授权使用本机号码登录',
    privacyItems: env.webBaseUrl ? [agreement('用户协议', 'user'), agreement('隐私政策', 'privacy')] : [],
  },
})

/** What the platform reports when the user prefers another way. */
const otherWayChosen = 30002

export async function signInByOneTap(): Promise<Outcome> {
  try {
    const carrier = await oneTap.open(sheet())
    return await exchange(firstText(carrier.access_token, carrier.accessToken), firstText(carrier.openid))
  } catch (error) {
    const { errCode, code, message } = fieldsOf(error)
    if ((errCode ?? code) === otherWayChosen) return ''
    console.error('[一键登录]', error)
    return String(firstText(message) ?? '一键登录未完成')
  } finally {
    oneTap.close()
  }
}

/** The carrier's word becomes a session: in the cloud function itself, or by the number that it finds out. */
async function exchange(accessToken: unknown, openid: unknown): Promise<Outcome> {
  if (!accessToken || !openid) return '运营商授权数据缺失'
  const answer = await callCloud('getPhoneNumber', {
    appid: env.platformAppId,
    access_token: accessToken,
    openid,
    backendUrl: env.baseUrl && `${withoutSlashes(env.baseUrl)}${env.apiPath}/member/auth/univerify-login`,
  })
  const result = fieldsOf(fieldsOf(answer).result ?? answer)
  const reply = result.phoneNumber
    ? await AuthApi.univerifyLogin({ mobile: result.phoneNumber, accessToken, openid })
    : result
  return outcomeOf(reply, '本机号登录失败')
}
