// The page stack, on the browser's history; addresses stand in the hash.
//
// Each entry of the browser's history holds in its state the stack up to itself. A move works out a new stack, writes
// it there and shows it; back, forward, reload and links from outside find it there.
import type { Component } from 'vue'
import { h, markRaw, nextTick, watch } from 'vue'
import { openCovers } from './covers'
import { matchEdges } from './edges'
import { layers, setAside, toast } from './feedback'
import { watchKeyboard } from './keyboard'
import type { Entry, Motion, Query, Settings } from './open-pages'
import { bringUp, newEntry, newPage, openPages, pageChanged, pathOf, queryOf, topPage, watchDevice } from './open-pages'

export type { Query } from './open-pages'

interface OpenPage {
  /** Without the leading '/'. */
  route: string
  query: Query
  title: string
  isGate: boolean
}

export interface Pages {
  /** Every registered route, without the leading '/'. */
  routes: Record<string, Settings>
  tabs: readonly string[]
  /** Opens when the address names no page. */
  entry: string
  /** A relaunch here ends a hold: the session that was locked is over. */
  login: string
  load(route: string): Promise<Component>
}

let app: Pages = { routes: {}, tabs: [], entry: '', login: '', load: () => Promise.reject(new Error('Not started')) }
let appName = ''
/** What is on screen, from the bottom up. */
let stack: Entry[] = []
/** Tab pages are made once and kept. */
const tabs = new Map<string, Entry>()
/** The page on top that can't be left, and how what was asked before it comes back. */
let held: Entry | undefined
let askAgain = () => {}

const routeOf = (address: string) => pathOf(address).slice(1)
const isPage = (address: string) => address.startsWith('/') && Object.hasOwn(app.routes, routeOf(address))
const isTab = (address: string) => app.tabs.includes(pathOf(address))
const load = (address: string) => app.load(routeOf(address))
const addressOf = (entries: Entry[]) => entries.at(-1)?.address ?? ''

// ---- the browser's history

/** The stack in the browser's present entry; empty where someone typed an address or followed a link. */
function inHistory(): Entry[] {
  const entries: unknown = history.state?.stack
  return Array.isArray(entries) ? entries : []
}

let arrived: (() => void) | undefined
/** Goes through the history and waits for the arrival. Browsers keep 50 entries: what lies deeper is never reached. */
function travel(steps: number) {
  return new Promise<void>(resolve => {
    if (!steps) return resolve()
    const patience = setTimeout(() => arrived?.(), 1000)
    arrived = () => {
      clearTimeout(patience)
      arrived = undefined
      resolve()
    }
    history.go(steps)
  })
}

/** Makes the history hold `next`, entry by entry, from the lowest one that differs. */
async function write(next: Entry[]) {
  await travel(-coversInHistory())
  const present = inHistory()
  const same = next.findIndex((entry, i) => entry.id !== present[i]?.id)
  const lowest = same < 0 ? next.length : same + 1
  await travel(Math.min(0, lowest - present.length))
  for (let n = Math.min(lowest, inHistory().length + 1); n <= next.length; n++) {
    const method = n > inHistory().length ? 'pushState' : 'replaceState'
    history[method]({ stack: next.slice(0, n) }, '', `#${next[n - 1]?.address}`)
  }
}

/** Each popup has an entry of its own on top of its page's: the way back leads over it. */
const coversInHistory = () => Number(history.state?.covers) || 0
async function matchCovers() {
  await nextTick() // what was asked to close has done so
  const open = openCovers.value.length
  await travel(Math.min(0, open - coversInHistory()))
  for (let n = coversInHistory() + 1; n <= open; n++) history.pushState({ ...history.state, covers: n }, '')
}

// ---- moves

/** One move at a time, in the order in which they were asked for. */
let queue: Promise<unknown> = Promise.resolve()
function inTurn(job: () => Promise<void>) {
  const done = queue.then(job)
  queue = done.catch(() => {})
  return done
}

/**
 * While a move still waits, for its page to be downloaded perhaps, a newer one of the same or a higher rank takes its
 * place: that one would cover or close the page anyway. A page that was left is closed whatever opens next.
 */
const ranks = { push: 0, browser: 1, redirect: 1, back: 2, switchTab: 3, relaunch: 4 }
interface Move {
  key: string
  rank: number
  overtaken: AbortController
  done: Promise<void>
}
const moves = new Set<Move>()

function move(kind: keyof typeof ranks, goal: string, plan: (below: Entry[]) => Entry[]) {
  const key = `${kind} ${goal} from ${openPages.top.value}`
  const latest = [...moves].at(-1)
  if (latest?.key === key && kind !== 'browser') return latest.done // a double tap
  for (const { rank, overtaken } of moves) if (rank <= ranks[kind]) overtaken.abort()

  const overtaken = new AbortController()
  const done = inTurn(() => perform(kind, goal, plan, overtaken.signal)).finally(() => moves.delete(one))
  const one: Move = { key, rank: ranks[kind], overtaken, done }
  moves.add(one)
  return done
}

async function perform(kind: keyof typeof ranks, goal: string, plan: (below: Entry[]) => Entry[], signal: AbortSignal) {
  if (signal.aborted) return
  // what holds stays on top of whatever changes; the end of the session ends that too
  const planned = () => {
    const top = kind === 'relaunch' && pathOf(goal) === app.login ? undefined : held
    return top ? [...plan(stack.filter(entry => entry !== top)), top] : plan(stack)
  }
  const address = addressOf(planned())
  const isSlow = setTimeout(() => {
    layers.isOpening = true
  }, 400)
  try {
    // first, so that a failed download changes nothing
    await Promise.race([load(address), new Promise(resolve => signal.addEventListener('abort', resolve))])
  } catch (error) {
    if (signal.aborted) return
    console.error(error)
    await restart(planned())
    if (kind !== 'browser' && !held) {
      await write(stack)
      toast('页面没有打开，请检查网络后重试')
      throw error
    }
  } finally {
    clearTimeout(isSlow)
    layers.isOpening = false
  }
  if (signal.aborted) return
  if (kind === 'relaunch') tabs.clear()
  const next = planned()
  if (held && !next.includes(held)) held = undefined // what was asked before the lock concerns nobody any more
  const isLonger = next.length > stack.length
  // the first page has nothing to move over
  const isAnimated =
    !held && stack.length > 0 && (kind === 'push' || kind === 'back' || (kind === 'browser' && !browserAnimates))
  await write(next)
  await show(next, isAnimated ? (isLonger ? 'push' : 'pop') : 'none')
}

async function show(next: Entry[], motion: Motion) {
  const [root, last] = [next[0], next.at(-1)]
  if (!root || !last) return
  const known = openPages.live.get(last.id)
  const component = known && known.component !== Unloaded ? known.component : await loadOrExplain(last.address)
  const page = known ?? newPage(last, component, app.routes[routeOf(last.address)])
  page.component = component
  if (isTab(root.address)) tabs.set(pathOf(root.address), root)
  stack = next
  pageChanged.call()
  layers.isVeiled = held !== undefined && held !== last
  await bringUp(page, new Set([...next, ...tabs.values()].map(entry => entry.id)), motion)
  nameWindow()
  void matchEdges()
}

// ---- pages that can't be downloaded

async function loadOrExplain(address: string) {
  try {
    const component = await load(address)
    isRestarted = false
    return component
  } catch {
    return Unloaded
  }
}

/** Stands in for a page that the browser's own move leads to: there the address has already changed. */
const Unloaded: Component = markRaw(() =>
  h('div', { class: 'page-unloaded' }, [
    h('p', '页面没有加载出来，请检查网络后重试'),
    h('button', { type: 'button', onClick: () => move('browser', '', below => below) }, '重试'),
  ]),
)

let isRestarted = false
/** After a new release a page's old file may be gone. If the server is there, starting afresh finds the new one: once. */
async function restart(next: Entry[]) {
  if (isRestarted) return
  const question = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(5000) } as const
  if (!(await fetch(location.pathname, question).catch(() => undefined))) return
  await write(next)
  history.replaceState({ ...history.state, isRestarted: true }, '')
  location.reload()
  await new Promise(() => {})
}

// ---- what the browser does by itself

let browserAnimates = false
function browserMoved(event: PopStateEvent) {
  if (arrived) return arrived()
  browserAnimates = event.hasUAVisualTransition
  let asked = ''
  if (!inHistory().length) {
    // someone typed an address or followed a link: the browser put an entry on top of ours, or renewed ours if it is equal
    const isSame = new URL(`#${addressOf(stack)}`, location.href).hash === location.hash
    if (!isSame) asked = location.hash.slice(1)
    history.replaceState({ stack: isSame ? stack : [...stack, newEntry(asked)] }, '')
  }
  const isHere = inHistory().length === stack.length && inHistory().at(-1)?.id === stack.at(-1)?.id
  if (isHere && openCovers.value.length) {
    for (const { close } of openCovers.value.slice(coversInHistory()).reverse()) close()
    void inTurn(matchCovers)
  } else if (held || layers.questions.length || layers.cover) {
    const [question] = layers.questions
    if (question?.kind === 'sheet') question.answer(-1) // as a tap beside it does; a dialog wants its buttons
    layers.cover?.()
    void inTurn(stay)
    if (isPage(asked)) void openAsked(asked)
  } else if (stack.slice(inHistory().length).some(entry => entry.isGate)) void inTurn(leave)
  else void move('browser', '', afterBrowserMove)
}

/** A reminder was tapped, say: its page waits below a lock, and until a question is answered. */
async function openAsked(address: string) {
  const isAsking = () => !held && layers.questions.length > 0
  while (isAsking()) await new Promise(answered => watch(isAsking, answered, { once: true }))
  await (isTab(address) ? switchTab(address) : push(address)).catch(() => {})
}

/** Out by the first entry. An installed app has nothing before it: there the next step back closes it. */
async function leave() {
  await travel(1 - inHistory().length)
  history.back()
}

async function stay() {
  await travel(stack.length - inHistory().length)
  await write(stack)
  await matchCovers()
}

/** Back keeps the pages below, forward opens again what lay above, an address from outside opens on top. */
function afterBrowserMove(): Entry[] {
  const entries = inHistory()
  const address = addressOf(entries)
  if (!isPage(address)) return stack.length ? stack : [newEntry(app.entry)]
  if (entries.length > 1 && isTab(address)) return [tabs.get(pathOf(address)) ?? newEntry(address)]
  return [...stack, ...entries.slice(stack.length)].slice(0, entries.length)
}

/** Opens what the address names, or what was open before a reload. */
export function start(pages: Pages) {
  app = pages
  appName = document.title
  isRestarted = Boolean(history.state?.isRestarted)
  const address = location.hash.slice(1)
  if (!isPage(addressOf(inHistory())))
    history.replaceState({ stack: [newEntry(isPage(address) ? address : app.entry)] }, '')
  addEventListener('popstate', browserMoved)
  watchDevice()
  watchKeyboard()
  watch(openCovers, () => inTurn(matchCovers))
  load(addressOf(inHistory())).catch(() => {}) // it comes while the app is built; the move tells if it can't be had
  void move('browser', '', afterBrowserMove)
}

/** The first tap on another tab finds its page already downloaded. */
export async function fetchTabs() {
  for (const tab of app.tabs) await load(tab).catch(() => {}) // without a network the tap says so
}

// ---- what the app does

function open(kind: keyof typeof ranks, address: string, isAllowed: boolean, plan: (below: Entry[]) => Entry[]) {
  return isAllowed ? move(kind, address, plan) : Promise.reject(new Error(`${kind}: not possible for ${address}`))
}

/** Opens a page on top; the one below stays alive. Rejected for unknown pages and for tabs. */
export const push = (address: string) =>
  open('push', address, isPage(address) && !isTab(address), below => [...below, newEntry(address)])

/** The same for a page that what lies below waits for: the way back doesn't lead there, it leaves the app. */
export const pushGate = (address: string) =>
  open('push', address, isPage(address) && !isTab(address), below => [...below, { ...newEntry(address), isGate: true }])

/** Puts a page in place of the top one. Rejected for unknown pages and for tabs. */
export const redirect = (address: string) =>
  open('redirect', address, isPage(address) && !isTab(address), below => [...below.slice(0, -1), newEntry(address)])

/** Closes all pages, tabs too, and opens this one. */
export const relaunch = (address: string) => open('relaunch', address, isPage(address), () => [newEntry(address)])

/** Closes every page that is no tab. Rejected for all but the tabs. */
export const switchTab = (path: string) =>
  open('switchTab', path, isTab(path), () => [tabs.get(pathOf(path)) ?? newEntry(pathOf(path))])

/** Rejected when there is no earlier page, and while the top one is held. */
export const back = (n = 1) =>
  open('back', '', !held, below => {
    if (below.length < 2) throw new Error('back: no earlier page')
    return below.slice(0, Math.max(1, below.length - n))
  })

/**
 * The page on top can't be left: moves change only what lies below it. One that is given by its address comes there
 * first, and until it is there nothing can be seen. A relaunch at the login page ends that.
 */
export function hold(address = '') {
  if (held) return
  held = address ? newEntry(address) : stack.at(-1)
  askAgain = setAside()
  if (!address) return
  layers.isVeiled = true
  void move('push', address, below => below)
}
export function release() {
  if (!held) return
  held = undefined
  askAgain()
}

/** From the bottom up. */
export const pages = (): OpenPage[] =>
  stack.map(({ id, address, isGate = false }) => {
    const title = (openPages.live.get(id) ?? app.routes[routeOf(address)])?.title ?? ''
    return { route: routeOf(address), query: queryOf(address), title, isGate }
  })

/** The title of the page on top. */
export function setTitle(text: string) {
  const page = topPage()
  if (page) page.title = text
  nameWindow()
}
function nameWindow() {
  document.title = topPage()?.title || appName
}
