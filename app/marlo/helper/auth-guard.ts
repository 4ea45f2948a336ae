// Decides whether the stored session may be used, and sends the user to the login page when it may not.
import { isLockOn, mergePrivacyConfig } from '#core/setting'
import { isOk } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { homeTabRoute } from '@/marlo/config/entries'
import { readProfileSettings } from '@/marlo/service/profile-settings'
import { followUser, startOver } from '@/marlo/session/device'
import { expiryState, isGuest, renewSession, storedToken } from '@/marlo/session/session'
import { isAway, latestWord, useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'
import { back, pages, push, pushGate, relaunch, switchTab } from '@/phone/nav'
import { networkType } from '@/phone/network'
import { keepFromLink, linkedPage, openLinkedPage } from './link'

export const loginRoute = '/pages/auth/login'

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
  if (verifyWithServer || expiry !== 'fresh') await hearServer(verifyWithServer || expiry === 'unknown')
  const isSignedIn = storedToken() !== ''
  useUserStore().isLogin = isSignedIn
  return isSignedIn
}

/** Lets the server end the session, by refusing its renewal or by no longer knowing its user. */
async function hearServer(isAsked: boolean) {
  if ((await networkType()) === 'none') return
  const renewal = expiryState() === 'expired' ? await renewSession() : 'renewed'
  if (renewal === 'refused') {
    clearSession()
    toast('您的登陆已过期')
  }
  if (renewal === 'renewed' && isAsked) await (asking ??= askForUser())
}

let asking: Promise<void> | undefined
/** One question for all pages that ask at the same moment. */
async function askForUser() {
  const token = storedToken()
  const reply = await (latestWord() ?? UserApi.getUserInfo({ silent: true, timeout: 5000 }))
  asking = undefined
  if (!isOk(reply)) return // the request client has seen to a 401
  if (reply.data) useUserStore().userInfo = reply.data
  else if (token === storedToken()) clearSession()
}

/** Ends the session; answers false, as every check that ends here does. */
export function clearSession() {
  useUserStore().setToken()
  return false
}

/** Pages that have asked for a session: closing the sign-in page would lead straight back to it. */
const closedRoutes = new Set<string>()

export async function redirectToLogin() {
  if (currentRoute() === loginRoute) return
  // a passcode that guards the session can't guard what stays open behind the sign-in page
  const hasPasscode = isLockOn(mergePrivacyConfig(readProfileSettings().privacyConfig))
  if (useUserStore().isAway && !hasPasscode)
    return closedRoutes.has(currentRoute()) ? pushGate(loginRoute) : push(loginRoute)
  keepFromLink('linkedPage', linkedPage())
  await relaunch(loginRoute)
}

/** To the first tab and, where someone came by a link, to what that names. */
export async function enterApp() {
  const isSignedIn = await requireLogin({ verifyWithServer: true })
  if (isSignedIn && currentRoute() !== homeTabRoute) await switchTab(homeTabRoute)
  if (isSignedIn) await openLinkedPage()
  return isSignedIn
}

/** Another window lets people in and out: this one goes along. */
export function followSession() {
  const user = useUserStore()
  const { isLogin, isAway: wasAway } = user
  const isOther = followUser()
  const isSignedIn = storedToken() !== ''
  if (user.isKnown && !isSignedIn && !isAway()) return startOver() // he has signed out: nothing of his stays open
  if (isLogin === isSignedIn) return
  if (isLogin || isOther || !wasAway) return void enterApp()
  // he is back: what he had open is still there
  user.$patch({ isLogin: true, isAway: false })
  if (currentRoute() === loginRoute) void (pages().length > 1 ? back() : enterApp())
}

/** A stored session lets its user in at once. Should the server end it, the login page takes the place of what is open. */
export async function requireLogin(options: Options = {}) {
  closedRoutes.add(currentRoute())
  const isStored = storedToken() !== '' && !isGuest()
  const verdict = checkSession(options).then(async isSignedIn => {
    if (!isSignedIn) await redirectToLogin()
    return isSignedIn
  })
  return isStored || verdict
}
