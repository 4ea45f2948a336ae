// Decides whether the stored session may be used, and sends the user to the login page when it may not.
import { UserApi } from '@/marlo/api/member/user'
import { useUserStore } from '@/marlo/store/user'
import { pages, relaunch, switchTab } from '@/phone/nav'
import { networkType } from '@/phone/network'
import { expiryState, isGuest, renewSession, storedToken } from './session'

export const loginRoute = '/pages/auth/login'
export const homeTabRoute = '/pages/index/schedule'
export const profileTabRoute = '/pages/index/profile'

export const currentRoute = () => {
  const top = pages().at(-1)
  return top ? `/${top.route}` : ''
}

interface Options {
  /** Asks the server too, as long as there is a network: a session ends only by the server's own word. */
  verifyWithServer?: boolean
}

export async function checkSession({ verifyWithServer = false }: Options = {}) {
  if (!storedToken() || isGuest()) return clearSession()
  const expiry = expiryState()
  if (expiry === 'expired' && (await renewSession()) === 'refused') return clearSession()
  if ((verifyWithServer || expiry === 'unknown') && !(await isKnownToServer())) return clearSession()
  useUserStore().isLogin = true
  return true
}

let asking: Promise<boolean> | undefined
/** One question for all pages that ask at the same moment. */
function isKnownToServer() {
  asking ??= askServer().finally(() => {
    asking = undefined
  })
  return asking
}

async function askServer() {
  if ((await networkType()) === 'none') return true
  const reply = await UserApi.getUserInfo({ silent: true, timeout: 5000 })
  if (!reply) return true
  if (reply.code === 0 && reply.data) useUserStore().userInfo = reply.data
  return reply.code !== 401 && (reply.code !== 0 || Boolean(reply.data))
}

/** Ends the session; answers false, as every check that ends here does. */
export function clearSession() {
  useUserStore().setToken()
  return false
}

export async function redirectToLogin() {
  if (currentRoute() !== loginRoute) await relaunch(loginRoute)
}

export async function enterApp() {
  const isSignedIn = await checkSession({ verifyWithServer: true })
  if (!isSignedIn) await redirectToLogin()
  else if (currentRoute() !== homeTabRoute) await switchTab(homeTabRoute)
  return isSignedIn
}

export async function requireLogin(options: Options = {}) {
  const isSignedIn = await checkSession(options)
  if (!isSignedIn) await redirectToLogin()
  return isSignedIn
}
