// The app as people keep it on their phones: there without its server, and new after a release.
import { once } from 'node:events'
import { cp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import process from 'node:process'
import type { Page } from '@playwright/test'
import { expect, startServer, test } from './fixture'

const tab = (page: Page, name: string) => page.locator('.page:visible').getByRole('button', { name, exact: true })

async function signIn(page: Page, address: string, mobile: string) {
  const reply = await page.request.post(`${address}/api/member/auth/register`, { data: { mobile, password: '1234' } })
  const { accessToken, refreshToken, expiresTime, userId } = (await reply.json()).data
  await page.goto(address)
  await page.evaluate(
    values => Object.entries(values).forEach(([key, value]) => localStorage.setItem(key, JSON.stringify(value))),
    { token: accessToken, 'refresh-token': refreshToken, 'token-expire-time': expiresTime, 'user-id': userId },
  )
  await page.reload()
  await expect(page).toHaveURL(/index\/schedule$/)
}

/** As after a release: every built script has another name. */
async function release(dist: string) {
  const files = (await readdir(dist, { recursive: true })).map(name => join(dist, name))
  for (const file of files) {
    if (/\.(br|gz)$/.test(file)) await rm(file)
    if (!/\.(js|html)$/.test(file) || file.includes('/server/')) continue
    const text = await readFile(file, 'utf8')
    await writeFile(file, text.replace(/([\w-]+-[\w-]{8})\.js\b/g, '$1-new.js'))
    if (file.includes('/assets/')) await rename(file, file.replace(/\.js$/, '-new.js'))
  }
}

test('without its server the app opens where the user is signed in; a release shows at the next start', async ({
  page,
}, info) => {
  const dist = info.outputPath('dist')
  await cp(process.env.DIST ?? 'dist', dist, { recursive: true })
  const server = await startServer(info.outputPath('data'), { dist })
  await signIn(page, server.address, '13900139031')
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  const unused = connect(Number(new URL(server.address).port)).on('error', () => {}) // browsers keep such too
  await once(unused, 'connect')
  await server.stop()

  await page.reload()
  await expect(tab(page, '日程')).toHaveAttribute('aria-current', 'page')
  await page.goto('about:blank')
  await page.goto(`${server.address}/#/pages/public/protocol`) // never opened before
  await expect(page.getByRole('heading', { name: '用户协议' })).toBeVisible()

  await release(dist)
  const next = await startServer(info.outputPath('data'), { dist, port: new URL(server.address).port })
  await page.goto('about:blank')
  await page.goto(server.address)
  await expect(tab(page, '日程')).toHaveAttribute('aria-current', 'page')
  expect(await page.locator('script[type=module]').getAttribute('src')).toContain('-new.js')
  await next.stop()
})

test('in a tunnel the app opens within seconds, and its pages at once', async ({ page, server }) => {
  await signIn(page, server.address, '13900139032')
  await page.evaluate(() => localStorage.setItem('token-expire-time', '1'))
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
  await page.evaluate(() => {
    location.hash = '#/pages/index/user'
  })
  await expect(page).toHaveURL(/index\/profile$/)
})
