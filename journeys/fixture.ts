import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'
import { test as base, expect, type Page } from '@playwright/test'

interface Server {
  address: string
  dataDir: string
}

/** A real server, of the build in `dist`. */
export async function startServer(dataDir: string, { dist = process.env.DIST ?? 'dist', port = '0' } = {}) {
  const server = spawn(process.execPath, [`${dist}/server/main.js`], {
    env: { ...process.env, HOST: '127.0.0.1', PORT: port, DATA_DIR: dataDir },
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

/** One with a fresh data folder for each test worker. */
export const test = base.extend<object, { server: Server }>({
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
})
export { expect }

/** The page on screen: those below it stay in the document. */
export const top = (page: Page) => page.locator('.page:visible')
export const button = (page: Page, name: string | RegExp) =>
  top(page).getByRole('button', typeof name === 'string' ? { name, exact: true } : { name })

let people = 0
/** Someone new, signed in on his first tab; `ask` tells what the server holds of him. */
export async function signIn(page: Page, address: string) {
  const mobile = String(13_800_000_000 + people++)
  const reply = await page.request.post(`${address}/api/member/auth/register`, { data: { mobile, password: '1234' } })
  const { accessToken, refreshToken, expiresTime, userId } = (await reply.json()).data
  await page.goto(address)
  await page.evaluate(
    values => Object.entries(values).forEach(([key, value]) => localStorage.setItem(key, JSON.stringify(value))),
    { token: accessToken, 'refresh-token': refreshToken, 'token-expire-time': expiresTime, 'user-id': userId },
  )
  await page.reload()
  await expect(page).toHaveURL(/index\/schedule$/)
  const headers = { authorization: `Bearer ${accessToken}` }
  async function ask(path: string) {
    const reply = await page.request.get(`${address}/api/tallora/${path}`, { headers })
    return (await reply.json()).data
  }
  return { mobile, userId: Number(userId), ask }
}

/** Toasts go by faster than a busy machine asks again: here the page itself looks at every frame. */
export const seeToast = (page: Page, text: string) =>
  page.waitForFunction(text => document.body.textContent.includes(text), text)
