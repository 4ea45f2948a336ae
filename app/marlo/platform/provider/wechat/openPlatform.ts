/*
 * Signs a person in through WeChat with a code from the device, which the server has to accept
 * before the share helper's binding runs; login answers true only after that has ended.
 */
import { fieldsOf, isOk } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import { SocialUserApi } from '@/marlo/api/member/social'
import { shareHelper } from '@/marlo/helper/share'
import { codeOf } from '../code'
import type { Provider } from '../provider'

/** What the server calls an account of this kind. */
const account = 32

/** WeChat, from an installed app. */
export const wechatOpenPlatformProvider: Provider = {
  async load() {},
  async login() {
    // A failed authorisation is told in a toast, unlike with the other providers.
    const code = await codeOf('wechat', { tells: true })
    const reply = code && (await AuthApi.socialLogin(account, code, 'app'))
    if (!isOk(reply)) return false
    await shareHelper.bindBrokerageUser()
    return true
  },
  async getInfo() {
    const reply = await SocialUserApi.getSocialUser(account)
    return isOk(reply) ? fieldsOf(reply.data) : undefined
  },
}
