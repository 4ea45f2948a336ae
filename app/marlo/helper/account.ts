// Another person signs in on this device: nothing of the former user may be seen, changed or lost.
import type { Id } from '#core/value'
import { homeTabRoute } from '@/marlo/config/entries'
import { accountChanged } from '@/marlo/seams'
import { forgetStores } from '@/marlo/store/setup'
import { useUserStore } from '@/marlo/store/user'
import { pages, relaunch } from '@/phone/nav'
import { isCache, storage } from '@/phone/storage'
import { isOvertaken, workForLastUser } from './session'

/** The session just stored and what belongs to the device, whoever uses it. */
const keysOfDevice = new Set([
  'token',
  'refresh-token',
  'token-expire-time',
  'user-id',
  'locale-lang',
  'tallora_device_id',
])
/** Stores of the app itself; the rest hold somebody's records. */
const storesOfApp = ['user', 'app', 'sys', 'modal', 'locale']

/** Where a user's things wait while somebody else is signed in. */
export const asideKey = (user: Id, key = '') => `aside:${user}:${key}`

/** Keeps what exists only here for its owner, and gives the new user back what was kept for him. */
function exchangeStorage(former: Id, user: Id) {
  const personal = storage.keys().filter(key => !keysOfDevice.has(key) && !key.startsWith('aside:'))
  const move = (from: string, to: string) => {
    const value = storage.get(from)
    storage.remove(from) // first: there may be no room for it twice
    storage.set(to, value)
  }
  personal.filter(isCache).forEach(storage.remove)
  for (const key of personal) if (!isCache(key)) move(key, asideKey(former, key))
  for (const key of storage.keys()) if (key.startsWith(asideKey(user))) move(key, key.slice(asideKey(user).length))
}

/** Nothing that was in memory is the present user's; his pages start at the first tab. */
function startOver() {
  forgetStores(storesOfApp)
  accountChanged.run()
  if (pages().some(page => page.route !== 'pages/auth/login')) void relaunch(homeTabRoute)
}

export function changeAccount(former: Id, user: Id) {
  exchangeStorage(former, user)
  startOver()
}

/** Answers whether this window still showed someone else than the one who signed in through another window. */
export function followAccount() {
  if (!isOvertaken()) return false
  workForLastUser()
  useUserStore().$reset()
  startOver()
  return true
}
