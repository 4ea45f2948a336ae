// What a link from outside brings waits here while someone signs in or up: it is meant for him, whoever used the device
// before. The feature that wants it takes it once.
import { textOf } from '#core/value'
import { addQuery } from '@/marlo/request/query'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'
import { pages, push, type Query } from '@/phone/nav'

/** By these names the device keeps it. */
const names = ['inviteCode', 'shareId', 'linkedPage'] as const
type Name = (typeof names)[number]

export function keepFromLink(name: Name, value = '') {
  try {
    if (value) setStorageSync(name, value)
  } catch {} // a full device does without
}
const underway = new Set<Name>()
/** Hands it to the feature that wants it, once. Where that answers nothing, for want of a network say, it stays. */
export async function takeFromLink(name: Name, use: (value: string) => unknown) {
  const value = textOf(getStorageSync(name))
  if (!value || underway.has(name)) return
  underway.add(name)
  try {
    if (await use(value)) removeStorageSync(name)
  } finally {
    underway.delete(name)
  }
}
/** Whoever signs out leaves nothing of it to the next one. */
export const forgetLinks = () => names.forEach(removeStorageSync)
/** While the things of one user make room for another's, these stay. */
export function keepingLinks(change: () => void) {
  const brought = names.map(name => [name, textOf(getStorageSync(name))] as const)
  forgetLinks()
  change()
  for (const [name, value] of brought) keepFromLink(name, value)
}

/** The page of a link that names none. */
export function pageOfLink(path: string, { code }: Query) {
  if (path !== '/invite') return
  keepFromLink('inviteCode', code)
  return '/pages/family/index'
}

let followed = ''
/** A shared link has a code, which begins with who shared it. Called for each page: it counts when that first opens. */
export function keepSharer() {
  const { spm = '' } = pages().at(-1)?.query ?? {}
  if (!spm || spm === followed) return
  followed = spm
  const [sharer] = spm.split('.')
  if (sharer !== '0') keepFromLink('shareId', sharer)
}

/** The page that the app was opened with by its address; it stands alone, above no tab. */
export function linkedPage() {
  const [first] = pages().filter(({ route }) => !route.startsWith('pages/auth/'))
  return first && !first.route.startsWith('pages/index/') ? addQuery(`/${first.route}`, first.query) : ''
}
/** Opens the page that had to give way to the sign-in. */
export const openLinkedPage = () =>
  takeFromLink('linkedPage', async address => {
    await push(address).catch(() => {})
    return true
  })
