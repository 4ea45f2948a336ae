import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'
import { test as base, expect, type Locator, type Page, type Request } from '@playwright/test'
import Database from 'better-sqlite3'

interface Server {
  address: string
  dataDir: string
}

/** A real server, of the build in `dist`; it needn't stand where its users live. */
export async function startServer(dataDir: string, { dist = process.env.DIST ?? 'dist', port = '0', env = {} } = {}) {
  const server = spawn(process.execPath, [`${dist}/server/main.js`], {
    env: { ...process.env, TZ: 'UTC', HOST: '127.0.0.1', PORT: port, DATA_DIR: dataDir, TRIES: '1000', ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  process.once('exit', () => server.kill()) // should the test fail before it stops it
  const ended = once(server, 'exit')
  const lines = createInterface({ input: server.stdout })
  const [line] = await Promise.race([once(lines, 'line'), ended])
  const address = String(line).match(/http:\S+/)?.[0]
  if (!address) throw new Error(`The server did not start: ${line}`)
  return {
    address,
    dataDir,
    async stop() {
      server.kill()
      await ended
    },
  }
}

/** What `npm run shop` prints for these words, beside the server. */
export const shop = (dataDir: string, ...said: string[]) =>
  execFileSync(process.execPath, [`${process.env.DIST ?? 'dist'}/server/shop.js`, ...said], {
    env: { ...process.env, DATA_DIR: dataDir },
    encoding: 'utf8',
  })

/** Writes what no call can, a week that goes by say; answers the new row's id. */
export function write(dataDir: string, query: string, ...values: unknown[]) {
  const db = new Database(join(dataDir, 'tallora.db'))
  db.function('clock', () => Date.now()) // the database counts by it
  const { lastInsertRowid } = db.prepare(query).run(...values)
  db.close()
  return Number(lastInsertRowid)
}

/** Toasts go by faster than a busy machine looks: the page keeps what they told. */
function keepToasts() {
  const told: string[] = []
  let last = ''
  const look = () => {
    const text = document.querySelector('.layers > :last-child')?.textContent ?? ''
    if (text !== last) told.push(text)
    last = text
  }
  new MutationObserver(look).observe(document, { childList: true, characterData: true, subtree: true })
  Object.assign(window, { told })
}

/** The oldest phones on which the app works know nothing of these. */
function forgetNewest() {
  const newer: [object, string[]][] = [
    [URL, ['canParse', 'parse']],
    [Response, ['json']],
    [AbortSignal, ['any']],
    [Promise, ['withResolvers', 'try']],
    [Object, ['groupBy']],
    [Map, ['groupBy']],
    [Array, ['fromAsync']],
    [Array.prototype, ['toSorted', 'toReversed', 'toSpliced', 'with']],
    [Set.prototype, ['union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom']],
    [navigator, ['userActivation']],
  ]
  for (const [owner, names] of newer)
    for (const name of names) Object.defineProperty(owner, name, { value: undefined, configurable: true })
}

/**
 * A phone keeps what was written a few steps after the tap: it is left when as many steps of its database have passed,
 * however busy the machine is. Who means a phone that dies at once closes the page.
 */
const untilKept = (page: Page) =>
  page.evaluate(async () => {
    const name = 'tallora-kept'
    if (!location.host || !(await indexedDB.databases()).some(known => known.name === name)) return
    const table = await new Promise<IDBDatabase>(done => {
      const opening = indexedDB.open(name)
      opening.onsuccess = () => done(opening.result)
    })
    for (let step = 0; step < 10; step++)
      await new Promise(done => {
        const passing = table.transaction('texts', 'readwrite')
        passing.objectStore('texts').get('')
        passing.oncomplete = done
      })
    table.close()
  })

/** Server and page tell the day by the machine's clock: in a day's last minute no journey begins. */
async function awaitMidnight() {
  const left = new Date().setHours(24, 0, 0, 0) - Date.now()
  if (left < 60_000) await new Promise(done => setTimeout(done, left))
}

/** One with a fresh data folder for each test worker. */
export const test = base.extend<{ wholeDay: undefined }, { server: Server }>({
  wholeDay: [({}, use) => awaitMidnight().then(() => use(undefined)), { auto: true, timeout: 120_000 }],
  server: [
    async ({}, use) => {
      const dataDir = await mkdtemp(join(tmpdir(), 'journey-'))
      const server = await startServer(dataDir)
      await use(server)
      await server.stop()
      await rm(dataDir, { recursive: true })
    },
    { scope: 'worker' },
  ],
  baseURL: ({ server }, use) => use(server.address),
  async context({ context }, use) {
    await context.addInitScript(keepToasts)
    await context.addInitScript(forgetNewest)
    await use(context)
  },
  async page({ page }, use) {
    const reload = page.reload.bind(page)
    page.reload = async options => {
      await untilKept(page)
      return reload(options)
    }
    await use(page)
  },
})
export { expect }

/** The page on screen: those below it stay in the document. */
export const top = (page: Page) => page.locator('.page:visible')
export const button = (page: Page, name: string | RegExp) =>
  top(page).getByRole('button', typeof name === 'string' ? { name, exact: true } : { name })
export const dialog = (page: Page, name = '') => page.getByRole('dialog', name ? { name } : {})
/** Entries of a list that are cards, and their titles from top to bottom. */
export const card = (page: Page, title: string) => top(page).getByRole('article').filter({ hasText: title })
export const titles = (page: Page) => top(page).getByRole('article').locator('.title').allInnerTexts()

/**
 * The second tap comes when the first has had its effect, and hits what lies there by then. However long a busy machine took
 * for that, it is `after` so many milliseconds.
 */
export const doubleTap = (place: Locator, after = 300) =>
  place.evaluate(async (element, after) => {
    await new Promise(resolve => setTimeout(resolve, 500)) // a page that has just opened takes none at all
    const { x, y } = element.getBoundingClientRect()
    const at = { bubbles: true, clientX: x + 10, clientY: y + 10 }
    const now = performance.now()
    for (const [i, timeStamp] of [now, now + after].entries()) {
      const tap = Object.defineProperty(new MouseEvent('click', { ...at, detail: i + 1 }), 'timeStamp', {
        value: timeStamp,
      })
      document.elementFromPoint(at.clientX, at.clientY)?.dispatchEvent(tap)
      await new Promise(resolve => setTimeout(resolve, 500))
    }
  }, after)

/** Starts the app anew: to go to another of its addresses would leave it running. */
export async function start(page: Page, address = '/') {
  await untilKept(page)
  await page.goto('about:blank')
  await page.goto(address)
}
/** As whoever types an address while the app runs, when a popup that has just closed is out of the browser's history. */
export async function type(page: Page, address: string) {
  await page.waitForFunction(() => !history.state?.covers, undefined, { timeout: 1000 }).catch(() => {})
  await page.evaluate(hash => void (location.hash = hash), address)
}
/** Puts values into the device's storage, as the app itself writes them. */
export const keep = (page: Page, values: Record<string, unknown>) =>
  page.evaluate(values => {
    for (const [key, value] of Object.entries(values)) localStorage.setItem(key, JSON.stringify(value))
  }, values)
/** Of all that the device keeps, in its small storage and in the large one. */
export const keys = (page: Page) =>
  page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>(resolve => {
        request.onsuccess = () => resolve(request.result)
      })
    const table = await answer(indexedDB.open('tallora-kept'))
    const large = await answer(table.transaction('texts').objectStore('texts').getAllKeys())
    return [...Object.keys(localStorage), ...large.map(String)].sort()
  })
/** The phone goes into a pocket, or comes out again. */
export const hide = (page: Page, isHidden = true) =>
  page.evaluate(value => {
    Object.defineProperty(document, 'hidden', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isHidden)
/** From here on the app opens without a network. */
export const installed = (page: Page) => page.evaluate(async () => void (await navigator.serviceWorker.ready))

let people = 0
/**
 * Someone new, signed in on his first tab; or, by his `number`, someone who has one more device. `ask` tells what the
 * server holds of him, `set` and `make` change it there.
 */
export async function signIn(page: Page, address: string, number = '') {
  const mobile = number || String(13_800_000_000 + people++)
  const way = number ? 'login' : 'register'
  const reply = await page.request.post(`${address}/api/member/auth/${way}`, { data: { mobile, password: '1234' } })
  const { accessToken, refreshToken, expiresTime, userId } = (await reply.json()).data
  await page.goto(address)
  const session = { token: accessToken, 'refresh-token': refreshToken, 'token-expire-time': expiresTime }
  await keep(page, { ...session, 'user-id': userId })
  // the app turns to another user by itself, and may just be starting anew
  await expect(() => page.reload()).toPass()
  await expect(page).toHaveURL(/index\/schedule$/)
  const headers = { authorization: `Bearer ${accessToken}` }
  // a form closes before a busy server has answered: what is on its way arrives first
  const underway = new Set<Request>()
  page.on('request', request => request.method() !== 'GET' && underway.add(request))
  page.on('requestfinished', request => underway.delete(request))
  page.on('requestfailed', request => underway.delete(request))
  async function ask(path: string) {
    await new Promise(done => setTimeout(done, 100)) // what one has written is drawn before it is sent
    while (underway.size) await new Promise(done => setTimeout(done, 10))
    const reply = await page.request.get(`${address}/api/tallora/${path}`, { headers })
    return (await reply.json()).data
  }
  const set = (data: object) => page.request.put(`${address}/api/tallora/setting/update`, { headers, data })
  const make = (kind: string, data: object) =>
    page.request.post(`${address}/api/tallora/${kind}/create`, { headers, data })
  return { mobile, userId: Number(userId), ask, set, make }
}

/** Has been told since the last toast that was seen, or still is. */
export const seeToast = (page: Page, text: string) =>
  page.waitForFunction(text => {
    const { told } = window as unknown as { told: string[] }
    return [...told.splice(0), document.body.textContent].some(seen => seen.includes(text))
  }, text)
