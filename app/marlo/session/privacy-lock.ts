// Whoever takes up the phone while a user is signed in gives the user's passcode first, if there is one.
import { hashPasscode, isLockDue, isLockOn, mergePrivacyConfig, withoutLock } from '#core/setting'
import { isOk } from '#core/value'
import { SettingApi } from '@/marlo/api/tallora/setting'
import { currentRoute, loginRoute } from '@/marlo/helper/auth-guard'
import { userChanged } from '@/marlo/seams'
import {
  fetchSetting,
  keepSetting,
  readProfileSettings,
  resetPrivacyUnlock,
  unlockedAtKey,
  writeProfileSettings,
} from '@/marlo/service/profile-settings'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { layers } from '@/phone/feedback'
import { onAppShow, onPageChange } from '@/phone/hooks'
import { hold, release } from '@/phone/nav'
import { topPage } from '@/phone/open-pages'
import { lastUser, storedToken } from './session'

const unlockRoute = '/pages/profile/privacy-unlock'
/** They show nothing of the user's: the lock never opens over them. */
const publicRoutes = [unlockRoute, loginRoute, '/pages/public/protocol']

const privacyConfig = () => mergePrivacyConfig(readProfileSettings().privacyConfig)

/** It guards a session; without one there is nothing to see. */
export const isPrivacyLockOn = () => storedToken() !== '' && isLockOn(privacyConfig())

/** Whoever looks at the phone now hasn't given the passcode. */
export const isLocked = () =>
  isPrivacyLockOn() && (layers.isVeiled || currentRoute() === unlockRoute || !topPage()?.shown)

/** The lock is due, and comes over the next page that isn't public. At the start there is no page yet. */
let isPutOff = true

export function checkPrivacyLock() {
  const unlockedAt = Number(getStorageSync(unlockedAtKey))
  const isDue = isPrivacyLockOn() && isLockDue(privacyConfig(), unlockedAt, Date.now())
  const route = currentRoute()
  isPutOff = isDue && publicRoutes.includes(route)
  if (isDue && !isPutOff) hold(`${unlockRoute}?from=${encodeURIComponent(route)}`)
}

/** From the app's start on. */
export function watchPrivacyLock() {
  onAppShow(checkPrivacyLock)
  onPageChange(() => isPutOff && checkPrivacyLock())
  userChanged.join(() => {
    isPutOff = currentRoute() === unlockRoute // it asked for the former user's passcode
    release()
  })
}

/** Another device may have taken the lock off, or changed its passcode. Answers whether it is still on. */
export async function askForLock() {
  const user = lastUser()
  const setting = await fetchSetting()
  if (setting && user === lastUser()) keepSetting(setting)
  return isPrivacyLockOn()
}

/** Takes the lock off with a code that was sent to the user's own number. */
export async function resetPasscode(code: string) {
  if (!isOk(await SettingApi.resetPasscode(code))) return false
  writeProfileSettings({ privacyConfig: withoutLock(privacyConfig()) })
  resetPrivacyUnlock()
  return true
}

/** Answers whether the passcode was right. */
export function unlock(passcode: string) {
  if (hashPasscode(passcode) !== privacyConfig().passcodeHash) return false
  isPutOff = false
  release()
  try {
    setStorageSync(unlockedAtKey, String(Date.now()))
  } catch {} // a full device asks again next time
  return true
}
