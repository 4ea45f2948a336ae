// The pages that are alive, and their life cycle. Knows nothing of the browser's history.
import type { Component, InjectionKey } from 'vue'
import { markRaw, nextTick, ref, shallowReactive } from 'vue'
import type { Listeners } from './listeners'
import { listeners } from './listeners'

export type Query = Record<string, string>
/** A page's place on the stack; the page itself is made when it first comes to the top. */
export interface Entry {
  id: string
  /** '/pages/memo/detail?id=5' */
  address: string
  /** What lies below can't be seen before this page is done with. */
  isGate?: true
}
export interface Settings {
  title: string
  pullDownRefresh: boolean
}
export interface Page extends Entry, Settings {
  route: string
  query: Query
  component: Component
  /** On top, and the app in the foreground. */
  shown: boolean
  refreshing: boolean
  pulled: Listeners<[]>
  bottomReached: Listeners<[]>
  scrolled: Listeners<[{ scrollTop: number }]>
}

export const newEntry = (address: string): Entry => ({ id: Math.random().toString(36).slice(2, 10), address })
export const pathOf = (address: string) => address.split('?', 1)[0] ?? ''

/** Decodes once; a text that was never encoded stays as it is. */
function decode(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
export function queryOf(address: string): Query {
  const start = address.indexOf('?')
  const pairs = start < 0 ? [] : address.slice(start + 1).split('&')
  return Object.fromEntries(
    pairs.filter(Boolean).map(pair => {
      const [name = '', ...value] = pair.split('=')
      return [decode(name), decode(value.join('='))]
    }),
  )
}

const live = shallowReactive(new Map<string, Page>())
const top = ref('')
export const openPages = { live, top }
export const topPage = () => live.get(top.value)

export function newPage(entry: Entry, component: Component, settings?: Settings): Page {
  return shallowReactive({
    title: '',
    pullDownRefresh: false,
    ...entry,
    ...settings,
    route: pathOf(entry.address).slice(1),
    query: queryOf(entry.address),
    component: markRaw(component),
    shown: false,
    refreshing: false,
    pulled: listeners(),
    bottomReached: listeners(),
    scrolled: listeners(),
  })
}

export type Motion = 'push' | 'pop' | 'none'

/** Brings `page` to the top and closes every page that isn't `staying`. */
export async function bringUp(page: Page, staying: ReadonlySet<string>, motion: Motion) {
  const isNew = top.value !== page.id
  const change = async () => {
    const closed = [...live.values()].filter(other => !staying.has(other.id))
    for (const other of closed) live.delete(other.id)
    for (const other of live.values()) if (other !== page) other.shown = false // hides while still on screen
    live.set(page.id, page)
    page.shown = !document.hidden
    top.value = page.id
    if (isNew) screenChanged()
    await nextTick()
    for (const other of closed) other.shown = false
  }
  const isStill = motion === 'none' || !isNew || matchMedia('(prefers-reduced-motion: reduce)').matches
  if (isStill || !document.startViewTransition) return change()
  document.documentElement.dataset.move = motion
  const transition = document.startViewTransition(change)
  for (const end of [transition.ready, transition.finished]) end.catch(() => {}) // a newer move may cut it short
  await transition.updateCallbackDone
}

let changed = 0
/** Something else lies under the finger now. */
export function screenChanged() {
  changed = performance.now()
}

let lastTouch = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 }
let isDoubleTouch = false

/** The second tap of a double tap is meant for what was there before. */
function guardTaps() {
  addEventListener(
    'pointerdown',
    ({ pointerType, timeStamp, clientX, clientY }) => {
      const distance = Math.hypot(clientX - lastTouch.clientX, clientY - lastTouch.clientY)
      isDoubleTouch = pointerType === 'touch' && timeStamp - lastTouch.timeStamp < 400 && distance < 40
      lastTouch = { timeStamp, clientX, clientY }
    },
    true,
  )
  addEventListener(
    'click',
    event => {
      if ((isDoubleTouch || event.detail > 1) && event.timeStamp - changed < 400) {
        event.stopImmediatePropagation()
        event.preventDefault()
      }
    },
    true,
  )
}

export const pageChanged = listeners<[]>()
export const appShown = listeners<[]>()
export const appHidden = listeners<[]>()

export function watchDevice() {
  guardTaps()
  document.addEventListener('visibilitychange', () => {
    const page = topPage()
    if (page) page.shown = !document.hidden
    if (document.hidden) appHidden.call()
    else appShown.call()
  })
}

export const pageKey: InjectionKey<Page> = Symbol('page')
