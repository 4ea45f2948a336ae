/*
 * Signs a person in with Apple: the device's code goes to the server, and the session that comes
 * back is handed to the user store, whose result is the answer.
 */
import { isSession } from '#core/session'
import { isOk } from '#core/value'
import { ThirdLoginApi } from '@/marlo/api/migration/third'
import { useUserStore } from '@/marlo/store/user'
import { codeOf } from './code'
import type { Provider } from './provider'

export const appleProvider: Provider = {
  async load() {},
  async login() {
    const code = await codeOf('apple')
    const reply = code && (await ThirdLoginApi.apple.login({ code }))
    // An accepted reply must also hold a session, or the store isn't touched.
    if (!isOk(reply) || !isSession(reply.data)) return false
    const { accessToken, refreshToken, expiresTime, userId } = reply.data
    return useUserStore().setToken(accessToken, refreshToken, expiresTime, userId)
  },
}
