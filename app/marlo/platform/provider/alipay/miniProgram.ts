/*
 * Signs a person in through Alipay and binds accounts: the device yields a one-time code, the
 * server accepts or refuses it, and the openid it answers goes into storage. Later calls for the
 * openid look there first. The message templates are kept in a variable of the module that the
 * start fills, so a subscription asked for earlier finds none.
 */
import { fieldsOf, isOk, listOf, textOf } from '#core/value'
import { AuthApi } from '@/marlo/api/member/auth'
import { SocialUserApi } from '@/marlo/api/member/social'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { requestSubscription } from '@/phone/providers'
import { codeOf } from '../code'
import type { Provider } from '../provider'

/** What the server calls an account of this kind. */
const account = 40
const state = 'default'

let templates: { id: string; title: string }[] = []
async function loadTemplates() {
  const reply = await SocialUserApi.getSubscribeTemplateList()
  // A failed reply leaves the list as it was.
  if (isOk(reply))
    templates = listOf(reply.data)
      .map(fieldsOf)
      .map(({ id, title }) => ({ id: textOf(id), title: textOf(title) }))
}

async function signIn(scope?: string) {
  const code = await codeOf('alipay', { ...(scope && { scope }) })
  // Without a code the server isn't asked, and the falsy value ends as false just like a refusal.
  const reply = code && (await AuthApi.socialLogin(account, code, state))
  if (!isOk(reply)) return false
  setStorageSync('openid', reply.data.openid)
  return true
}

async function getInfo() {
  const reply = await SocialUserApi.getSocialUser(account)
  return isOk(reply) ? fieldsOf(reply.data) : undefined
}

/** Its host keeps such a program up to date. */
const checkUpdate = async () => {}

/** Alipay, from a program that runs inside its app. */
export const alipayMiniProgramProvider: Provider = {
  checkUpdate,
  async load() {
    await checkUpdate()
    // Not awaited, so the start doesn't wait for the templates.
    void loadTemplates()
  },

  login: () => signIn('auth_user'),
  mobileLogin: async ({ errMsg }) => errMsg.endsWith(':ok') && signIn(),

  async bind() {
    const code = await codeOf('alipay', { scope: 'auth_user' })
    const reply = code && (await SocialUserApi.socialBind(account, code, state))
    if (!isOk(reply)) return false
    // Here the answer's data is itself the openid; at sign-in it is a field of the data.
    setStorageSync('openid', reply.data)
    return true
  },
  async unbind(openid) {
    const reply = await SocialUserApi.socialUnbind(account, openid)
    return isOk(reply)
  },
  bindUserPhoneNumber: async () => false,

  getInfo,
  async getOpenid(force = false) {
    const known = textOf(getStorageSync('openid'))
    if (known || !force) return known
    const openid = textOf((await getInfo())?.openid)
    if (openid) setStorageSync('openid', openid)
    return openid
  },

  async subscribeMessage(words, done) {
    // Each word yields the first template whose title contains it, and a word without a match adds
    // nothing.
    const ids = [words].flat().flatMap(word => templates.find(({ title }) => title.includes(word))?.id ?? [])
    if (!ids.length) return
    try {
      await requestSubscription(ids)
      done?.()
    } catch (error) {
      console.error('[alipay]', error)
    }
  },
}
