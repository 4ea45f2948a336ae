// The app as people keep it on their phones: there without its server, and new after a release.
import { once } from 'node:events'
import { cpSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import process from 'node:process'
import { button, card, dialog, expect, installed, keep, signIn, start, startServer, test, top, type } from './fixture'

/** As after a release: every built script has another name, and the worker another version. */
function release(dist: string) {
  // The whole list is read before the loop renames anything, so no file is met twice.
  const files = readdirSync(dist, { recursive: true, encoding: 'utf8' }).map(name => join(dist, name))
  for (const file of files) {
    // Compressed copies still hold the old text and would no longer fit the files beside them.
    if (/\.(br|gz)$/.test(file)) rmSync(file)
    if (!/\.(js|html)$/.test(file) || file.includes('/server/')) continue
    const text = readFileSync(file, 'utf8')
    // 'index-Ab12Cd34.js' becomes 'index-Ab12Cd34-new.js' wherever it is mentioned. The files
    // themselves get the same ending below; if the two differed, imports would lead nowhere.
    const renamed = text.replace(/([\w-]+-[\w-]{8})\.js\b/g, '$1-new.js')
    // '$&' is the matched text itself, so const version = 'abc' becomes const version = 'newabc'.
    writeFileSync(file, renamed.replace(/^const version = '/m, '$&new'))
    if (file.includes('/assets/')) renameSync(file, file.replace(/\.js$/, '-new.js'))
  }
}

test('without its server, or an answer, the app opens at once; a release shows at the start after it came', async ({
  page,
}, info) => {
  // release() rewrites files in place, so this test works on its own copy of the build.
  const dist = info.outputPath('dist')
  cpSync(process.env.DIST ?? 'dist', dist, { recursive: true })
  const server = await startServer(info.outputPath('data'), { dist })
  await signIn(page, server.address)
  await installed(page)
  // This connection never sends a request, and stopping the server must not wait for it. The empty
  // handler keeps a reset from ending the test as an uncaught error.
  const unused = connect(Number(new URL(server.address).port)).on('error', () => {}) // browsers keep such too
  await once(unused, 'connect')
  await server.stop()

  await page.reload()
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  await start(page, `${server.address}/#/pages/public/protocol`) // never opened before
  await expect(page.getByRole('heading', { name: '用户协议' })).toBeVisible()

  // The port stays the same for all that listens here in turn: service workers and caches belong
  // to an origin, and another port would be another origin.
  const { port } = new URL(server.address)
  const asked: string[] = []
  const sockets = new Set<Socket>()
  const silent = createServer(socket => {
    // Keeps the first line of what arrives, such as 'GET / HTTP/1.1', and answers nothing. The
    // sockets are collected because close() below finishes only when every connection has ended.
    sockets.add(socket.on('error', () => {}).on('data', data => asked.push(String(data).split('\r', 1)[0] ?? '')))
  }).listen(Number(port), '127.0.0.1')
  await start(page, server.address)
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  expect(asked).not.toContain('GET / HTTP/1.1') // nobody waits for it
  for (const socket of sockets) socket.destroy()
  await once(silent.close(), 'close')

  release(dist)
  const next = await startServer(info.outputPath('data'), { dist, port })
  // The address of the module script tells which release is running, as only the new one has
  // '-new' in it.
  const script = () => page.locator('script[type=module]').getAttribute('src')
  await start(page, server.address)
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  expect(await script()).not.toContain('-new.js')
  // Runs in the browser, so it may use nothing from around it. The new release is ready when its
  // worker is activated with none installing or waiting, while two caches exist: the running page
  // still needs the old one.
  const hasBoth = async () => {
    const { active, installing, waiting } = (await navigator.serviceWorker.getRegistration()) ?? {}
    return (await caches.keys()).length === 2 && !installing && !waiting && active?.state === 'activated'
  }
  await expect.poll(() => page.evaluate(hasBoth)).toBe(true)
  await type(page, '/pages/memo/list') // of the release that runs: the server has it no more
  await expect(button(page, '新建备忘录')).toBeVisible()
  await start(page, server.address)
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  expect(await script()).toContain('-new.js')
  await next.stop()
})

test('what the browser has emptied is kept again after the next start', async ({ page, server }) => {
  await signIn(page, server.address)
  await installed(page)
  // The caches go but the worker stays registered, so installing it can't be what fills them
  // again.
  await page.evaluate(async () => {
    for (const name of await caches.keys()) await caches.delete(name)
  })
  await start(page)
  // The network may only be cut once the start page is kept again, else the next start would have
  // nothing to open.
  await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/')))).toBe(true)
  await page.context().setOffline(true)
  await start(page, '/#/pages/public/protocol')
  await expect(page.getByRole('heading', { name: '用户协议' })).toBeVisible()
})

test('a browser that is too old says so, and nothing of the app loads', async ({ page }) => {
  // An init script runs before the page's own scripts, so their check already meets the replaced
  // function.
  await page.addInitScript(() => {
    HTMLScriptElement.supports = () => false // as on iOS 16.3
  })
  await page.goto('/')
  await expect(page.getByText('请更新系统或浏览器')).toBeVisible()
  await expect(page.getByText('iOS 16.4、Chrome 111、Firefox 114')).toBeVisible()
  await expect(page.locator('#app, script[type=module]')).toHaveCount(0)
})

test('in a tunnel the app opens within seconds, and its pages at once', async ({ page, server }) => {
  await signIn(page, server.address)
  // With 1 as its time of expiry the token has long run out, so the start has to ask for a new
  // one, and that request gets no answer.
  await keep(page, { 'token-expire-time': 1 })
  await page.route('**/api/**', () => {}) // nobody answers
  // Leaves the running app, so that its next start is under the test's clock from the beginning.
  await page.goto('about:blank')
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  const asked = page.waitForRequest('**/refresh-token*')
  await page.goto('/')
  // The three seconds may only run once the request is out; they are what the app is given to stop
  // waiting for it.
  await asked
  await page.clock.runFor(3000)
  await expect(page).toHaveURL(/index\/schedule$/)
  // the clock stands still: a page that waits for anything never opens
  await type(page, '/pages/index/user')
  await expect(page).toHaveURL(/index\/profile$/)
})

test('what was done in a tunnel leaves it in one parcel', async ({ page, context, server }) => {
  await signIn(page, server.address)
  await installed(page)
  await context.setOffline(true)
  for (const title of ['买菜', '交房租']) {
    await button(page, '新建日程').click()
    await dialog(page, '日程').getByLabel('标题').fill(title)
    await dialog(page, '日程').getByLabel('标题').press('Enter')
    await expect(card(page, title)).toContainText('待同步')
  }
  // Listening starts after both tasks are written and before the network returns, so the list
  // holds just what is sent on reconnecting. Two tasks must make one POST.
  const sent: string[] = []
  page.on('request', request => request.method() === 'POST' && sent.push(new URL(request.url()).pathname))
  await context.setOffline(false)
  await expect(top(page).getByText('待同步')).toHaveCount(0)
  expect(sent).toEqual(['/api/tallora/sync/together'])
})

test('neither a database that never opens nor a file that never comes holds up the rest', async ({ page, server }) => {
  const { ask, make } = await signIn(page, server.address)
  await make('task', { title: '交房租' })
  // The object returned never fires an event, so opening neither succeeds nor fails.
  await page.addInitScript(() => {
    indexedDB.open = () => ({}) as IDBOpenDBRequest
  })
  await page.context().route('**/assets/tabs-*.js', () => {})
  // Awaited last but listened for from before the start, as the request may go out while the steps
  // between are running.
  const reminders = page.waitForRequest('**/notification/list*')
  await start(page, server.address)
  await expect(card(page, '交房租')).toBeVisible()
  await button(page, '新建日程').click()
  await dialog(page, '日程').getByLabel('标题').fill('买菜')
  await dialog(page, '日程').getByLabel('标题').press('Enter')
  await expect.poll(() => ask('task/list')).toHaveLength(2)
  await reminders
})

test('what was written is there when the browser was killed at that moment', async ({ playwright, server }, info) => {
  const { viewport, locale, launchOptions } = info.project.use
  async function launch() {
    const screen = { ...(viewport && { viewport }), ...(locale && { locale }) }
    // All launches share this profile, so each finds on disk what the one before left. Each
    // browser must have ended before the next one starts.
    const profile = info.outputPath('profile')
    const context = await playwright.chromium.launchPersistentContext(profile, { ...launchOptions, ...screen })
    return { context, page: await context.newPage() }
  }
  const first = await launch()
  await signIn(first.page, server.address)
  await installed(first.page)
  await first.context.close()

  const { context, page } = await launch()
  await context.setOffline(true)
  await page.goto(server.address)
  await button(page, '新建日程').click()
  await dialog(page, '日程').getByLabel('标题').fill('隧道里写的')
  await dialog(page, '日程').getByLabel('标题').press('Enter')
  await expect(dialog(page, '日程')).toBeHidden()
  // The wait is set up before the crash, or the closing could be missed. The crash command gets no
  // proper reply, so its rejection is swallowed.
  const ended = context.waitForEvent('close')
  void (await context.newCDPSession(page)).send('Browser.crash').catch(() => {})
  await ended

  const again = await launch()
  await again.context.setOffline(true)
  await again.page.goto(server.address)
  await expect(card(again.page, '隧道里写的')).toContainText('待同步')
  await again.context.close()
})

test('a new device asks once who its user is, and once for the tasks', async ({ page, browser, server }) => {
  await signIn(page, server.address)
  // Cookies and localStorage are copied, but no caches and no worker: the device is signed in and
  // otherwise empty.
  const context = await browser.newContext({ storageState: await page.context().storageState() })
  const other = await context.newPage()
  const asked: string[] = []
  other.on('request', request => asked.push(new URL(request.url()).pathname))
  await other.goto(server.address)
  await expect(other.getByText('暂无日程')).toBeVisible()
  // A second request for the same thing would follow soon after the first, so the count is taken
  // only when the network has gone quiet. The paths are sorted because their order isn't fixed.
  await other.waitForLoadState('networkidle')
  expect(asked.filter(path => /\/(user\/get|task\/list)$/.test(path)).sort()).toEqual([
    '/api/member/user/get',
    '/api/tallora/task/list',
  ])
  await context.close()
})
