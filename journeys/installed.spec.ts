// The app as people keep it on their phones: there without its server, and new after a release.
import { once } from 'node:events'
import { cpSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import process from 'node:process'
import { button, card, dialog, expect, installed, keep, signIn, start, startServer, test, type } from './fixture'

/** As after a release: every built script has another name. */
function release(dist: string) {
  const files = readdirSync(dist, { recursive: true, encoding: 'utf8' }).map(name => join(dist, name))
  for (const file of files) {
    if (/\.(br|gz)$/.test(file)) rmSync(file)
    if (!/\.(js|html)$/.test(file) || file.includes('/server/')) continue
    const text = readFileSync(file, 'utf8')
    writeFileSync(file, text.replace(/([\w-]+-[\w-]{8})\.js\b/g, '$1-new.js'))
    if (file.includes('/assets/')) renameSync(file, file.replace(/\.js$/, '-new.js'))
  }
}

test('without its server the app opens where the user is signed in; a release shows at the next start', async ({
  page,
}, info) => {
  const dist = info.outputPath('dist')
  cpSync(process.env.DIST ?? 'dist', dist, { recursive: true })
  const server = await startServer(info.outputPath('data'), { dist })
  await signIn(page, server.address)
  await installed(page)
  const unused = connect(Number(new URL(server.address).port)).on('error', () => {}) // browsers keep such too
  await once(unused, 'connect')
  await server.stop()

  await page.reload()
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  await start(page, `${server.address}/#/pages/public/protocol`) // never opened before
  await expect(page.getByRole('heading', { name: '用户协议' })).toBeVisible()

  release(dist)
  const next = await startServer(info.outputPath('data'), { dist, port: new URL(server.address).port })
  await start(page, server.address)
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')
  expect(await page.locator('script[type=module]').getAttribute('src')).toContain('-new.js')
  await next.stop()
})

test('in a tunnel the app opens within seconds, and its pages at once', async ({ page, server }) => {
  await signIn(page, server.address)
  await keep(page, { 'token-expire-time': 1 })
  await page.route('**/api/**', () => {}) // nobody answers
  await page.goto('about:blank')
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  const asked = page.waitForRequest('**/refresh-token*')
  await page.goto('/')
  await asked
  await page.clock.runFor(3000)
  await expect(page).toHaveURL(/index\/schedule$/)
  // the clock stands still: a page that waits for anything never opens
  await type(page, '/pages/index/user')
  await expect(page).toHaveURL(/index\/profile$/)
})

test('what was written is there when the browser was killed at that moment', async ({ playwright, server }, info) => {
  const { viewport, locale, launchOptions } = info.project.use
  async function launch() {
    const screen = { ...(viewport && { viewport }), ...(locale && { locale }) }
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
  const ended = context.waitForEvent('close')
  void (await context.newCDPSession(page)).send('Browser.crash').catch(() => {})
  await ended

  const again = await launch()
  await again.context.setOffline(true)
  await again.page.goto(server.address)
  await expect(card(again.page, '隧道里写的')).toContainText('待同步')
  await again.context.close()
})
