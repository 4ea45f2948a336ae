// How fast the app is on a slow phone, row by row: node scripts/speed.mjs [what …] [--dist dist] [--runs 3] [--json]
//
// A server of the build in `dist`, with someone who has 3,000 tasks and 3,000 memos; a Chromium whose processor is slowed
// four times, on a fast 4G network. Times depend on the machine: compare only runs made on the same one, at rest.
//
// node scripts/speed.mjs --years 10 [part of a page's address …] opens the pages of somebody who has kept his days here
// for so long, and fails where one is slow, or tells a figure before it knows it. --phones 3 does so on three at once.
import { availableParallelism, loadavg } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { parseArgs } from 'node:util'
import Database from 'better-sqlite3'
import { backUp, lineOf, openPages, pagesOf, tableHead } from './speed/pages.mjs'
import { after, card, leave, seen, sleep, slow3G, startPhones } from './speed/phone.mjs'
import { startServer } from './speed/server.mjs'
import { liveFor } from './speed/years.mjs'

/**
 * Every value but `json` arrives as a string and is turned into a number where it is used. An
 * unknown option throws here, before a server or a browser has been started.
 */
const { values: options, positionals: wanted } = parseArgs({
  allowPositionals: true,
  options: {
    dist: { type: 'string', default: 'dist' },
    runs: { type: 'string', default: '3' },
    json: { type: 'boolean', default: false },
    years: { type: 'string' },
    phones: { type: 'string', default: '1' },
  },
})
/**
 * Sorts the array it is given in place. Three runs give the one at index 1; an even count gives
 * the upper of the middle two, so four runs give the third smallest.
 */
const median = numbers => numbers.sort((a, b) => a - b)[Math.floor(numbers.length / 2)]

const server = await startServer(options.dist)
const { address, dataDir } = server
const { phone, close } = await startPhones(address)

/** Somebody with so many records of each kind. */
async function person(counts = {}) {
  const somebody = await server.person()
  // The first record goes through the server, so its row holds whatever the server fills in by
  // itself. `copy` then needs only that row's id to make the rest.
  for (const [kind, count] of Object.entries(counts))
    copy(kind, await somebody.call(`/tallora/${kind}/create`, { title: '记录', content: '内容' }), count)
  return somebody
}

/** Makes thousands of records of one, each with a title and a day of its own. */
function copy(kind, id, count) {
  const db = new Database(join(dataDir, 'tallora.db'))
  // SQLite knows such functions per connection, so this one needs its own before the inserts
  // below.
  db.function('clock', () => Date.now()) // the database counts by it
  const row = db.prepare(`SELECT * FROM "${kind}" WHERE id = ?`).get(id)
  // The id is left out, since copying it would give every record the same one. The order of these
  // names also fixes the order of the values in `run`.
  const names = Object.keys(row).filter(name => name !== 'id')
  const insert = db.prepare(`INSERT INTO "${kind}" (${names.map(n => `"${n}"`)}) VALUES (${names.map(() => '?')})`)
  // One transaction for all rows spares a commit for each, and another connection sees either none
  // of them or all.
  db.transaction(() => {
    // Starts at 1 because the record made through the server is already there: a count of 3,000
    // inserts 2,999.
    for (let i = 1; i < count; i++) {
      // Spreads the days from 200 before today to 199 after it: i = 1 falls 199 days back, i = 200
      // on today, and i = 400 starts over at 200 days back.
      const day = new Date(Date.now() + ((i % 400) - 200) * 86_400_000).toISOString().slice(0, 10)
      const own = {
        title: `${kind === 'task' ? '事项' : '备忘'} ${i}：给家里打电话，说说最近的事`,
        dueDate: `${day}T09:30:00`,
      }
      // A value of its own replaces the copied one only where the table has a column of that name;
      // a kind without `dueDate` simply never asks for it.
      insert.run(...names.map(name => (name in own ? own[name] : row[name])))
    }
  })()
  db.close()
}

async function openTasks(storageState) {
  const device = await phone(storageState)
  const first = await device.open('/pages/index/schedule')
  const cold = await seen(first.page, card)
  // Taken out as plain numbers at this moment. `traffic` itself goes on counting while the page
  // stays open, and what loads after the first card must not be included.
  const { requests, bytes } = first.traffic
  await leave(first.page)
  const again = await device.open('/pages/index/schedule')
  const warm = await seen(again.page, card)
  // Leaves time for questions that the app asks only after its tasks are drawn, so that
  // `userAsked` counts them too.
  await sleep(2000)
  const { userAsked } = again.traffic
  await leave(again.page)
  // From here the server accepts connections but answers nothing, so the tasks can only be drawn
  // from what the first two openings left on the device.
  server.pause()
  const last = await device.open('/pages/index/schedule')
  const silent = await seen(last.page, card)
  // Every later step uses the same server, so it has to run again before this one ends.
  server.goOn()
  await device.context.close()
  return { cold, warm, silent, requests, kilobytes: bytes / 1000, userAsked }
}

async function tick(storageState) {
  const device = await phone(storageState)
  const { page } = await device.open('/pages/index/schedule')
  await seen(page, card)
  await sleep(3000)
  // The clock runs inside the page, so the time that Playwright's own messages take isn't
  // measured. `card` is handed over because a function run there can't see this file's variables.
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

/**
 * Each name leads to what is tapped and to what must then be visible. `after` takes a tap that
 * begins with a slash as an address and any other as a selector. The names, with and without
 * `New`, are also keys of `rows`.
 */
const tabs = {
  apps: ['nav button:nth-child(3)', '[data-route="pages/index/apps"] :nth-child(5) > .card'],
  planning: ['nav button:nth-child(2)', '[data-route="pages/index/planning"] header'],
  habits: ['/pages/habit/list', '[data-route="pages/habit/list"] header'],
  profile: ['nav button:nth-child(4)', '[data-route="pages/index/profile"] .card'],
}
/** Each on a new device, and on one that has the app. */
async function firstTaps(storageState) {
  const results = {}
  // This device opens the app once and leaves it properly, so that the app's files are kept before
  // the first tap is measured.
  const kept = await phone(storageState)
  const { page } = await kept.open('/pages/index/schedule')
  await seen(page, card)
  await leave(page)
  for (const [name, [tap, sign]] of Object.entries(tabs))
    for (const device of [kept, await phone(storageState)]) {
      // A page of its own for each tab: on a page used for an earlier tap, this would no longer be
      // the first one after the start.
      const { page } = await device.open('/pages/index/schedule')
      await seen(page, card)
      await sleep(1500)
      results[device === kept ? name : `${name}New`] = await after(page, tap, sign)
      // Only the page of the kept device is closed, since closing its context would lose what it
      // has stored for the next tab.
      if (device === kept) await page.close()
      else await device.context.close()
    }
  await kept.context.close()
  return results
}

/**
 * Counts on across runs, which write for the same person. With a repeated title, the memo of an
 * earlier run would be found at once.
 */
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
  // Starts a recorder that notes the time between one frame and the next, and returns at once
  // while it goes on. The list hangs on `window` so that the later `evaluate` can fetch it.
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
  // The first entry runs from the start of the recorder to its first frame, which is no full
  // frame, so the beginning is cut off.
  const frames = (await page.evaluate(() => window.frames)).slice(2)
  await device.context.close()
  // Counts by a screen of 60 frames a second, 16.7 ms each: a frame of 50 ms rounds to three, of
  // which two were dropped, and one of 17 ms counts as none.
  return {
    frame: Math.max(...frames),
    dropped: frames.reduce((sum, ms) => sum + Math.max(0, Math.round(ms / 16.7) - 1), 0),
  }
}

async function signIn() {
  const { mobile } = await person()
  // Without a stored state nobody is signed in on this device. The account comes from `person`,
  // which registers everybody with the password typed below.
  const device = await phone(undefined, slow3G)
  const { page } = await device.open('/pages/auth/login')
  await page.getByRole('button', { name: '更多登录方式' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '密码登录' }).click()
  await page.getByRole('checkbox').check()
  await page.getByLabel('手机号', { exact: true }).fill(mobile)
  await page.getByLabel('密码', { exact: true }).fill('1234')
  await sleep(10_000) // passwords take a while to type
  const took = await after(page, 'form button.main', '[placeholder="搜索日程、事项..."]')
  await device.context.close()
  return { signIn: took }
}

/** How long a device, starting anew, takes to send what was written on it without a network. */
async function send(changes, isThere) {
  // Somebody new for every run, because `isThere` compares the number of tasks on the server with
  // an exact total.
  const { storageState, userId, call } = await person()
  const device = await phone(storageState)
  const { page } = await device.open('/pages/index/schedule')
  await page.getByText('暂无日程').first().waitFor()
  const now = Date.now()
  // Number and timestamp rise with the position in the list, so the order of writing can be read
  // from both: the second change ends in 000000001 and is stamped `now + 1`. Fields of the change
  // itself come last and win.
  const waiting = changes.map((change, i) => ({
    id: `change_${now}_${String(i).padStart(9, '0')}`,
    dataType: 'task',
    userId,
    timestamp: now + i,
    deviceId: 'device_1',
    status: 'pending',
    attempts: 0,
    createdAt: new Date(now).toISOString(),
    ...change,
  }))
  // as earlier versions of the app kept it: every later one takes that over
  await page.evaluate(waiting => localStorage.setItem('tallora_pending_changes', JSON.stringify(waiting)), waiting)
  // Only the reload makes the app start with the waiting changes in its storage. It returns as
  // soon as the answer begins, so the start of the app is part of the time measured.
  await page.reload({ waitUntil: 'commit' })
  const start = Date.now()
  while (!(await isThere(call))) await sleep(100)
  const took = Date.now() - start
  await device.context.close()
  return took
}
/**
 * Asks for a page of one task, because only the total is read and the polling should cost the
 * server little.
 */
const countTasks = async (call, asked = '') => (await call(`/tallora/task/page?pageNo=1&pageSize=1${asked}`)).total
const makeTask = (_, i) => ({ operation: 'create', data: { title: `隧道里写的 ${i}` }, tempId: `temp_1_${i}` })

async function sendWaiting() {
  const made = Array.from({ length: 1000 }, makeTask)
  return { waiting: await send(made, async call => (await countTasks(call)) === 1000) }
}

async function sendChanged() {
  // 1,500 changes, with each task's creation right before its two updates. These name it by its
  // `tempId`, as the server has given it no id yet. All have arrived once 500 tasks have status 2.
  const changes = Array.from({ length: 500 }, makeTask).flatMap(made => [
    made,
    { operation: 'update', data: { id: made.tempId, title: `${made.data.title}，改过` } },
    { operation: 'update', data: { id: made.tempId, status: 2 } },
  ])
  return { changed: await send(changes, async call => (await countTasks(call, '&status=2')) === 500) }
}

async function holdUp() {
  const [many, other] = [await person({ task: 10_000 }), await person()]
  const ping = async () => {
    const start = performance.now()
    await (await fetch(`${address}/api/tallora/sync/ping`, { headers: { authorization: other.authorization } })).text()
    return performance.now() - start
  }
  // These calls aren't measured: they get the first connection and the first run of the code out
  // of the way, which would otherwise pass for waiting.
  for (let i = 0; i < 20; i++) await ping()
  let isOver = false
  // Not awaited here, so that the pings below run while the list is under way. Its body is read to
  // the end and thrown away; only then is it over.
  const list = fetch(`${address}/api/tallora/task/list`, { headers: { authorization: many.authorization } }).then(
    async reply => {
      for await (const _piece of reply.body);
      isOver = true
    },
  )
  let longest = 0
  // One ping after the other, so a server that is held up shows as a single long one.
  while (!isOver) longest = Math.max(longest, await ping())
  await list
  return { others: longest }
}

/**
 * Keys are those that the steps return, and the table is printed in this order. A key without a
 * result is passed over.
 */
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
  changed: ['500 made, changed and ticked offline reach it in', 'ms'],
  others: ['a list of 10,000 tasks holds others up for', 'ms'],
}

/** Everybody's pages on a phone that holds years. */
async function measurePages() {
  const somebody = await person()
  const { routes, ids } = await liveFor(Number(options.years), { ...somebody, dataDir })
  const pages = pagesOf(routes, ids, wanted)
  const slow = []
  const report = result => {
    const { isFine, text } = lineOf(result)
    console.log(text)
    if (!isFine) slow.push(result.name)
  }
  console.log(tableHead)
  const newDevice = () => phone(somebody.storageState)
  const many = Number(options.phones)
  // Deals the pages out in turn: with three phones, the first gets pages 0, 3 and 6, the second 1,
  // 4 and 7. All of them report into the same `slow`.
  const phones = Array.from({ length: many }, (_, turn) =>
    openPages(
      newDevice,
      pages.filter((_, i) => i % many === turn),
      Number(options.runs),
      report,
    ),
  )
  await Promise.all(phones)
  if (!wanted.length || wanted.includes('backup')) await backUp(newDevice, report)
  console.log(`${slow.length} are too slow, too large, or said what they didn't know`)
  // Sets the code without ending the process, so that the `finally` at the end still closes the
  // browser and stops the server.
  process.exitCode = slow.length ? 1 : 0
}

/**
 * These names are what can be asked for on the command line, and they run in this order whatever
 * the order asked.
 */
const steps = { openTasks, tick, firstTaps, writeMemo, scroll, signIn, sendWaiting, sendChanged, holdUp }
async function measureRows() {
  // All steps share this person and his records; those that need an empty account or a larger one
  // make their own and ignore the argument.
  const { storageState } = await person({ task: 3000, memo: 3000 })
  const results = {}
  for (const [name, step] of Object.entries(steps)) {
    if (wanted.length && !wanted.includes(name)) continue
    const runs = []
    for (let i = 0; i < (name === 'sendWaiting' ? 1 : Number(options.runs)); i++) runs.push(await step(storageState))
    // The median is taken for each figure by itself, so two figures of one step may come from
    // different runs.
    for (const key of Object.keys(runs[0])) results[key] = Math.round(median(runs.map(run => run[key])))
  }
  if (options.json) console.log(JSON.stringify(results, null, 2))
  else
    for (const [key, [title, unit]] of Object.entries(rows))
      if (key in results) console.log(`${title.padEnd(52)} ${results[key]} ${unit}`)
}

/**
 * The average load of the last minute: with eight processors, anything above 2 brings the warning.
 * It goes to the error output, which leaves that of `--json` parseable.
 */
const busy = loadavg()[0]
if (busy > availableParallelism() / 4)
  console.error(`This machine is busy (load ${busy.toFixed(1)}): times may be too long.`)
try {
  await (options.years ? measurePages() : measureRows())
} finally {
  // The browser goes first, so that no page still calls the server while that is stopped and its
  // data folder deleted.
  await close()
  await server.stop()
}
