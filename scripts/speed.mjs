// How fast the app is on a slow phone, row by row: node scripts/speed.mjs [what …] [--dist dist] [--runs 3] [--json]
//
// A server of the build in `dist`, with someone who has 3,000 tasks and 3,000 memos; a Chromium whose processor is slowed
// four times, on a fast 4G network. Times depend on the machine: compare only runs made on the same one, at rest.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'
import { parseArgs } from 'node:util'
import { chromium } from '@playwright/test'
import Database from 'better-sqlite3'
import { findChromium } from './chromium.mjs'

const { values: options, positionals: wanted } = parseArgs({
  allowPositionals: true,
  options: {
    dist: { type: 'string', default: 'dist' },
    runs: { type: 'string', default: '3' },
    json: { type: 'boolean', default: false },
  },
})

const fast4G = { offline: false, downloadThroughput: 1e6, uploadThroughput: 170_000, latency: 165 }
const slow3G = { offline: false, downloadThroughput: 50_000, uploadThroughput: 50_000, latency: 400 }
const sleep = ms => new Promise(done => setTimeout(done, ms))
const median = numbers => numbers.sort((a, b) => a - b)[Math.floor(numbers.length / 2)]

const dataDir = mkdtempSync(join(tmpdir(), 'speed-'))
const server = spawn(process.execPath, ['server/main.js'], {
  cwd: resolve(options.dist),
  env: { ...process.env, HOST: '127.0.0.1', PORT: '0', DATA_DIR: dataDir, TRIES: '10000' },
  stdio: ['ignore', 'pipe', 'inherit'],
})
const [line] = await once(createInterface({ input: server.stdout }), 'line')
const address = String(line).match(/http:\S+/)[0]

// ---- people with many records

let people = 0
async function person(counts = {}) {
  const mobile = String(13_900_000_000 + people++)
  const call = async (path, body, headers = {}) => {
    const reply = await fetch(`${address}/api${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', ...headers },
      ...(body && { body: JSON.stringify(body) }),
    })
    return (await reply.json()).data
  }
  const session = await call('/member/auth/register', { mobile, password: '1234' })
  const authorization = `Bearer ${session.accessToken}`
  for (const [kind, count] of Object.entries(counts)) {
    const id = await call(`/tallora/${kind}/create`, { title: '记录', content: '内容' }, { authorization })
    copy(kind, id, count)
  }
  const origin = { token: session.accessToken, 'refresh-token': session.refreshToken }
  const stored = { ...origin, 'token-expire-time': session.expiresTime, 'user-id': session.userId }
  const localStorage = Object.entries(stored).map(([name, value]) => ({ name, value: JSON.stringify(value) }))
  return { mobile, authorization, storageState: { cookies: [], origins: [{ origin: address, localStorage }] } }
}

/** Makes thousands of records of one, each with a title and a day of its own. */
function copy(kind, id, count) {
  const db = new Database(join(dataDir, 'tallora.db'))
  db.function('clock', () => Date.now()) // the database counts by it
  const row = db.prepare(`SELECT * FROM "${kind}" WHERE id = ?`).get(id)
  const names = Object.keys(row).filter(name => name !== 'id')
  const insert = db.prepare(`INSERT INTO "${kind}" (${names.map(n => `"${n}"`)}) VALUES (${names.map(() => '?')})`)
  db.transaction(() => {
    for (let i = 1; i < count; i++) {
      const day = new Date(Date.now() + ((i % 400) - 200) * 86_400_000).toISOString().slice(0, 10)
      const own = {
        title: `${kind === 'task' ? '事项' : '备忘'} ${i}：给家里打电话，说说最近的事`,
        dueDate: `${day}T09:30:00`,
      }
      insert.run(...names.map(name => (name in own ? own[name] : row[name])))
    }
  })()
  db.close()
}

// ---- a slow phone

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
    await devtools.send('Network.enable')
    await devtools.send('Network.emulateNetworkConditions', slowed)
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await page.goto(`${address}/#${route}`, { waitUntil: 'commit' })
    return { page, devtools, traffic }
  }
  return { context, open }
}

const card = '.page article'
/** Milliseconds from the page's start until something that fits is drawn. */
const seen = (page, selector) =>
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

async function openTasks(storageState) {
  const device = await phone(storageState)
  const first = await device.open('/pages/index/schedule')
  const cold = await seen(first.page, card)
  const { requests, bytes } = first.traffic
  await leave(first.page)
  const again = await device.open('/pages/index/schedule')
  const warm = await seen(again.page, card)
  await sleep(2000)
  const { userAsked } = again.traffic
  await leave(again.page)
  server.kill('SIGSTOP') // it takes every call, and answers none
  const last = await device.open('/pages/index/schedule')
  const silent = await seen(last.page, card)
  server.kill('SIGCONT')
  await device.context.close()
  return { cold, warm, silent, requests, kilobytes: bytes / 1000, userAsked }
}

/** The app keeps its own files, and is left. */
async function leave(page) {
  await page.waitForLoadState('networkidle')
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await sleep(2000)
  await page.goto('about:blank')
  await page.close()
}

/** From a tap until it shows. */
const after = (page, tap, sign) =>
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

async function tick(storageState) {
  const device = await phone(storageState)
  const { page } = await device.open('/pages/index/schedule')
  await seen(page, card)
  await sleep(3000)
  const took = await page.evaluate(async card => {
    const circle = document.querySelector(`${card} [aria-pressed="false"]`)
    const start = performance.now()
    circle.click()
    // what was due on an earlier day goes to the end of the list
    while (circle.isConnected && circle.ariaPressed === 'false') await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, card)
  await device.context.close()
  return { tick: took }
}

const tabs = {
  apps: ['nav button:nth-child(3)', '[data-route="pages/index/apps"] .card:nth-child(5)'],
  planning: ['nav button:nth-child(2)', '[data-route="pages/index/planning"] header'],
  habits: ['/pages/habit/list', '[data-route="pages/habit/list"] header'],
  profile: ['nav button:nth-child(4)', '[data-route="pages/index/profile"] .card'],
}
/** Each on a new device, and on one that has the app. */
async function firstTaps(storageState) {
  const results = {}
  const kept = await phone(storageState)
  const { page } = await kept.open('/pages/index/schedule')
  await seen(page, card)
  await leave(page)
  for (const [name, [tap, sign]] of Object.entries(tabs))
    for (const device of [kept, await phone(storageState)]) {
      const { page } = await device.open('/pages/index/schedule')
      await seen(page, card)
      await sleep(1500)
      results[device === kept ? name : `${name}New`] = await after(page, tap, sign)
      if (device === kept) await page.close()
      else await device.context.close()
    }
  await kept.context.close()
  return results
}

let memos = 0
async function writeMemo(storageState) {
  const title = `刚想到的事 ${++memos}`
  const device = await phone(storageState)
  const { page } = await device.open('/pages/memo/list')
  await seen(page, card)
  await sleep(1500)
  await page.getByRole('button', { name: '新建备忘录' }).click()
  await page.getByPlaceholder('标题').fill(title)
  const took = await page.evaluate(async title => {
    const start = performance.now()
    ;[...document.querySelectorAll('button')].find(button => button.textContent?.trim() === '完成')?.click()
    const isThere = () => [...document.querySelectorAll('article')].some(each => each.textContent?.includes(title))
    while (!isThere()) await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, title)
  await device.context.close()
  return { memo: took }
}

async function scroll(storageState) {
  const device = await phone(storageState)
  const { page, devtools } = await device.open('/pages/index/schedule')
  await seen(page, card)
  await sleep(2500)
  await page.evaluate(() => {
    const frames = []
    let last = performance.now()
    const note = now => {
      frames.push(now - last)
      last = now
      requestAnimationFrame(note)
    }
    requestAnimationFrame(note)
    Object.assign(window, { frames })
  })
  for (let i = 0; i < 6; i++)
    await devtools.send('Input.synthesizeScrollGesture', { x: 195, y: 600, yDistance: -1500, speed: 2500 })
  const frames = (await page.evaluate(() => window.frames)).slice(2)
  await device.context.close()
  return {
    frame: Math.max(...frames),
    dropped: frames.reduce((sum, ms) => sum + Math.max(0, Math.round(ms / 16.7) - 1), 0),
  }
}

async function signIn() {
  const { mobile } = await person()
  const device = await phone(undefined, slow3G)
  const { page } = await device.open('/pages/auth/login')
  await page.getByRole('button', { name: '更多登录方式' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '密码登录' }).click()
  await page.getByRole('checkbox').check()
  await page.getByLabel('手机号', { exact: true }).fill(mobile)
  await page.getByLabel('密码', { exact: true }).fill('1234')
  await sleep(10_000) // passwords take a while to type
  const start = Date.now()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await page.getByPlaceholder('搜索日程、事项...').waitFor()
  const took = Date.now() - start
  await device.context.close()
  return { signIn: took }
}

async function sendWaiting() {
  const { storageState, authorization } = await person()
  const device = await phone(storageState)
  const { page } = await device.open('/pages/index/schedule')
  await page.getByText('暂无日程').first().waitFor()
  const userId = JSON.parse(storageState.origins[0].localStorage.find(({ name }) => name === 'user-id').value)
  await page.evaluate(userId => {
    const changes = Array.from({ length: 1000 }, (_, i) => ({
      id: `change_${Date.now()}_${String(i).padStart(9, '0')}`,
      dataType: 'task',
      operation: 'create',
      data: { title: `隧道里写的 ${i}` },
      tempId: `temp_${Date.now()}_${i}`,
      userId,
      timestamp: Date.now() + i,
      deviceId: 'device_1',
      status: 'pending',
      attempts: 0,
      createdAt: new Date().toISOString(),
    }))
    localStorage.setItem('tallora_pending_changes', JSON.stringify(changes))
  }, userId)
  await page.reload({ waitUntil: 'commit' })
  const start = Date.now()
  const count = async () =>
    (await (await fetch(`${address}/api/tallora/task/page?pageNo=1&pageSize=1`, { headers: { authorization } })).json())
      .data.total
  while ((await count()) < 1000) await sleep(250)
  const took = Date.now() - start
  await device.context.close()
  return { waiting: took }
}

async function holdUp() {
  const [many, other] = [await person({ task: 10_000 }), await person()]
  const ping = async () => {
    const start = performance.now()
    await (await fetch(`${address}/api/tallora/sync/ping`, { headers: { authorization: other.authorization } })).text()
    return performance.now() - start
  }
  for (let i = 0; i < 20; i++) await ping()
  let isOver = false
  const list = fetch(`${address}/api/tallora/task/list`, { headers: { authorization: many.authorization } }).then(
    async reply => {
      for await (const _piece of reply.body);
      isOver = true
    },
  )
  let longest = 0
  while (!isOver) longest = Math.max(longest, await ping())
  await list
  return { others: longest }
}

const rows = {
  cold: ['open the tasks, nothing on the device', 'ms'],
  warm: ['open them again', 'ms'],
  silent: ['open them again on a silent line', 'ms'],
  userAsked: ['the server is asked who the user is', 'times'],
  tick: ['a tick is seen after', 'ms'],
  apps: ['"应用", first tap', 'ms'],
  appsNew: ['"应用", first tap on a new device', 'ms'],
  planning: ['"规划", first tap', 'ms'],
  planningNew: ['"规划", first tap on a new device', 'ms'],
  habits: ['"习惯打卡", first tap', 'ms'],
  habitsNew: ['"习惯打卡", first tap on a new device', 'ms'],
  profile: ['"我的", first tap', 'ms'],
  profileNew: ['"我的", first tap on a new device', 'ms'],
  memo: ['a new memo is seen after', 'ms'],
  frame: ['longest frame while scrolling', 'ms'],
  dropped: ['frames dropped meanwhile', ''],
  signIn: ['"登录" tapped until the tab stands, slow 3G', 'ms'],
  requests: ['requests until the tasks are seen', ''],
  kilobytes: ['data loaded until then', 'KB'],
  waiting: ['1,000 waiting offline writes reach the server in', 'ms'],
  others: ['a list of 10,000 tasks holds others up for', 'ms'],
}

const busy = loadavg()[0]
if (busy > availableParallelism() / 4)
  console.error(`This machine is busy (load ${busy.toFixed(1)}): times may be too long.`)
const { storageState } = await person({ task: 3000, memo: 3000 })
const steps = { openTasks, tick, firstTaps, writeMemo, scroll, signIn, sendWaiting, holdUp }
const results = {}
try {
  for (const [name, step] of Object.entries(steps)) {
    if (wanted.length && !wanted.includes(name)) continue
    const runs = []
    for (let i = 0; i < (name === 'sendWaiting' ? 1 : Number(options.runs)); i++) runs.push(await step(storageState))
    for (const key of Object.keys(runs[0])) results[key] = Math.round(median(runs.map(run => run[key])))
  }
  if (options.json) console.log(JSON.stringify(results, null, 2))
  else
    for (const [key, [title, unit]] of Object.entries(rows))
      if (key in results) console.log(`${title.padEnd(52)} ${results[key]} ${unit}`)
} finally {
  await browser.close()
  server.kill()
  await once(server, 'exit')
  rmSync(dataDir, { recursive: true, force: true })
}
