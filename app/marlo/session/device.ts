// Another person signs in on this device: nothing of the former user may be seen, changed or lost.
import { isKept } from '#core/storage-keys'
import { fieldsOf, type Id, parseJson } from '#core/value'
import { homeTabRoute } from '@/marlo/config/entries'
import { copiesOf } from '@/marlo/offline/keep'
import { userChanged } from '@/marlo/seams'
import { stopListening } from '@/marlo/service/push'
import { forgetStores, resetStore } from '@/marlo/store/setup'
import { setAside } from '@/phone/feedback'
import { kept } from '@/phone/kept'
import { pages, relaunch } from '@/phone/nav'
import { isCache, storage } from '@/phone/storage'
import { isOvertaken, lastUser, workForLastUser } from './session'

/** The session just stored and what belongs to the device, whoever uses it. */
const keysOfDevice = new Set([
  'token',
  'refresh-token',
  'token-expire-time',
  'user-id',
  'locale-lang',
  'tallora_device_id',
  'areaData',
])
/** Stores of the app itself; the rest hold somebody's records. */
const storesOfApp = ['user', 'app', 'sys', 'modal', 'locale']

/** Where a user's things wait while somebody else is signed in. */
const asideKey = (user: Id, key = '') => `aside:${user}:${key}`

function move(from: string, to: string) {
  const value = storage.get(from)
  if (value === undefined) return // what was moved before stays where it is
  storage.remove(from) // first: there may be no room for it twice
  storage.set(to, value)
}
/** Gives a user back what was kept for him, unless something newer has taken its place. */
export function giveBack(user: Id) {
  const keys = storage.keys()
  for (const key of keys) {
    const own = key.slice(asideKey(user).length)
    if (key.startsWith(asideKey(user)) && !keys.includes(own)) move(key, own)
  }
}

/** Puts aside what is the former user's, and gives the present one back what was kept for him. */
export function exchangeStorage(former: Id, user: Id) {
  const personal = storage.keys().filter(key => !keysOfDevice.has(key) && !key.startsWith('aside:') && !isKept(key))
  personal.filter(isCache).forEach(storage.remove)
  for (const key of personal) if (!isCache(key)) move(key, asideKey(former, key))
  giveBack(user)
  void kept.clear(...copiesOf(former))
}

function forgetMemory() {
  forgetStores(storesOfApp)
  void stopListening() // first: whoever signs in listens for himself
  userChanged.run()
  setAside() // a question, too, was the former user's
}

/** Nothing that was in memory is the present user's; his pages start at the first tab. */
export function startOver() {
  resetStore('user')
  resetStore('modal') // no popup of the former user's opens on the next one's pages
  forgetMemory()
  if (pages().some(page => page.route !== 'pages/auth/login')) void relaunch(homeTabRoute)
}

/**
 * Removes what the device holds of the signed-in user, and only his. Pages that are open still show it: whoever calls
 * this opens others.
 */
export function forgetUser(isSpared: (key: string) => boolean = () => false) {
  const user = lastUser() ?? ''
  const isOthers = (key: string) =>
    keysOfDevice.has(key) || isKept(key) || (key.startsWith('aside:') && !key.startsWith(asideKey(user)))
  for (const key of storage.keys()) if (!isOthers(key) && !isSpared(key)) storage.remove(key)
  const inQuantity = [`change:${user}:`, `own:${user}:`, ...copiesOf(user)]
  void kept.clear(...inQuantity.filter(key => !isSpared(key)))
  forgetMemory() // it would write itself back
}

/** Removes what is kept for a former user of this device, whose account is gone. */
export function forgetFormer(user: Id) {
  for (const key of storage.keys()) if (key.startsWith(asideKey(user))) storage.remove(key)
  void kept.clear(`change:${user}:`, `own:${user}:`, ...copiesOf(user))
}

/** What the server hasn't got yet: changes, and settings that say so. */
export const isWaiting = (key: string) =>
  /^change:|-waiting$/.test(key) || fieldsOf(parseJson(storage.get(key))).isUnsent === true

/** Answers whether this window still showed someone else than the one who signed in through another window. */
export function followUser() {
  if (!isOvertaken()) return false
  workForLastUser()
  startOver()
  return true
}
