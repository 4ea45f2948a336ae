// A slow phone: a Chromium whose processor is slowed four times, on a fast 4G network.
import { chromium } from '@playwright/test'
import { findChromium } from '../chromium.mjs'

const fast4G = { offline: false, downloadThroughput: 1e6, uploadThroughput: 170_000, latency: 165 }
export const slow3G = { offline: false, downloadThroughput: 50_000, uploadThroughput: 50_000, latency: 400 }
export const sleep = ms => new Promise(done => setTimeout(done, ms))

export async function startPhones(address) {
  const browser = await chromium.launch({ executablePath: await findChromium() })
  // the app's service workers are on the same network as its pages
  const targets = await browser.newBrowserCDPSession()
  targets.on('Target.targetCreated', async ({ targetInfo: { type, targetId } }) => {
    if (type !== 'service_worker') return
    const { sessionId } = await targets.send('Target.attachToTarget', { targetId, flatten: false })
    const calls = { 'Network.enable': {}, 'Network.emulateNetworkConditions': fast4G }
    for (const [id, [method, params]] of Object.entries(calls).entries())
      await targets.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id, method, params }) })
  })
  await targets.send('Target.setDiscoverTargets', { discover: true })

  async function phone(storageState, network = fast4G) {
    const context = await browser.newContext({
      storageState,
      viewport: { width: 390, height: 844 },
      deviceScaleFactor: 2,
      isMobile: true,
      hasTouch: true,
      locale: 'zh-CN',
      timezoneId: 'Asia/Shanghai',
    })
    async function open(route = '', slowed = network) {
      const page = await context.newPage()
      const devtools = await context.newCDPSession(page)
      const traffic = { requests: 0, bytes: 0, userAsked: 0 }
      devtools.on('Network.requestWillBeSent', ({ request }) => {
        if (request.url.startsWith('http')) traffic.requests++
        if (request.url.includes('/member/user/get')) traffic.userAsked++
      })
      devtools.on('Network.loadingFinished', ({ encodedDataLength }) => (traffic.bytes += encodedDataLength))
      await devtools.send('Network.enable', { maxResourceBufferSize: 1 }) // keeping answers to look at would hold up the app
      await devtools.send('Network.emulateNetworkConditions', slowed)
      await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
      await page.goto(`${address}/#${route}`, { waitUntil: 'commit' })
      return { page, devtools, traffic }
    }
    return { context, open }
  }
  return { phone, close: () => browser.close() }
}

export const card = '.page article'
/** Milliseconds from the page's start until something that fits is drawn. */
export const seen = (page, selector) =>
  page.evaluate(
    selector =>
      new Promise(done => {
        const isSeen = element => element.getClientRects().length > 0
        const look = () => {
          if (![...document.querySelectorAll(selector)].some(isSeen)) return requestAnimationFrame(look)
          // it is drawn in this frame; what the app does after that doesn't count
          const { port1, port2 } = new MessageChannel()
          port1.onmessage = () => done(performance.now())
          port2.postMessage('')
        }
        requestAnimationFrame(look)
      }),
    selector,
  )

/** The app keeps its own files, and is left. */
export async function leave(page) {
  await page.waitForLoadState('networkidle')
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await sleep(2000)
  await page.goto('about:blank')
  await page.close()
}

/** From a tap until it shows. */
export const after = (page, tap, sign) =>
  page.evaluate(
    async ([tap, sign]) => {
      const isThere = () => [...document.querySelectorAll(sign)].some(element => element.getClientRects().length > 0)
      const start = performance.now()
      if (tap.startsWith('/')) location.hash = tap
      else document.querySelector(tap).click()
      while (!isThere()) {
        await new Promise(requestAnimationFrame)
        if (performance.now() - start > 30_000) throw new Error(`${tap} never showed ${sign}`)
      }
      return performance.now() - start
    },
    [tap, sign],
  )
