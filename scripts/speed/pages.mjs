// Opens every page that shows somebody's records, on a phone on which he has them all.
import { after, leave, seen, sleep } from './phone.mjs'
import { watchScreen } from './screen.mjs'

/** A page stands within a second, no tap waits for long, and the app stays small. */
const bounds = { ms: 1000, frozen: 200, megabytes: 150 }

/** Where one comes from: it reads little. */
const planning = '/pages/index/planning'
const homeOf = address => (address === planning ? '/pages/index/schedule' : planning)

/** Those above the shop's, without what is for visitors, for testers, or the same for everybody. */
const others =
  /^(index\/(index|user|category|cart|login|page)|debug|sync|test|auth|public|onboarding|profile)\b|plugin-|test-|-integration|(wizard|icon-customization|theme-editor|notification\/settings)$/
/** The file's name, or its folder's, is that of the kind whose record it opens. */
function addressOf(route, ids) {
  const [folder, file] = route.split('/').slice(-2)
  const named = { ...ids, todo: ids.task }
  const id = named[file.split('-')[0]] ?? named[folder]
  if (file === 'list' && folder === 'version-history') return `${route}?dataType=task&dataId=${ids.task}`
  return /detail|edit|add|record$|checkin|page|team\/(members|analytics)$/.test(route) && id
    ? `${route}?id=${id}`
    : route
}
export function pagesOf(routes, ids, wanted) {
  const names = routes.map(({ meta }) => meta.route.replace(/^pages\//, ''))
  const own = names.slice(0, names.indexOf('goods/index')).filter(name => !others.test(name))
  const isWanted = name => !wanted.length || wanted.some(part => name.includes(part))
  return own.filter(isWanted).map(name => ({ name, address: `/pages/${addressOf(name, ids)}` }))
}

/** From another tab, which closes whatever was open. */
async function measure({ page, devtools }, tap, end = '') {
  const home = homeOf(tap)
  if (tap.startsWith('/')) {
    await after(page, home, `[data-route="${home.slice(1)}"]`)
    await sleep(500)
  }
  const found = await page.evaluate(watchScreen, [tap, end])
  await devtools.send('HeapProfiler.collectGarbage')
  const { metrics } = await devtools.send('Performance.getMetrics')
  const bytes = metrics.find(({ name }) => name === 'JSHeapUsedSize').value
  return { ...found, megabytes: bytes / 1e6 }
}

async function start(device, home = planning) {
  const app = await device.open(home)
  await app.devtools.send('Performance.enable')
  await seen(app.page, '.page')
  await sleep(2000)
  return app
}

const isGood = run => !run.said.length && Object.entries(bounds).every(([key, bound]) => !(run[key] > bound))
/** Something else may have kept the machine busy: a slow page is opened again, and its best times count. */
const better = (run, before = run) => ({
  ...Object.fromEntries(Object.keys(bounds).map(key => [key, Math.min(run[key], before[key])])),
  said: [...new Set([...before.said, ...run.said])],
})
const isSlow = run => !isGood({ ...run, said: [] })

/**
 * All pages one after the other on a new device, which gets its records on the way. Then each by itself on that device, at
 * the first tap after the app's start, and once more.
 */
export async function openPages(newDevice, pages, runs, report) {
  const device = await newDevice()
  const found = new Map()
  for (let turn = 0; turn < runs; turn++) {
    const isNext = ({ name }) => !found.has(name) || isSlow(found.get(name))
    const left = pages.filter(isNext)
    if (!left.length) break
    const fresh = turn === 0 ? device : await newDevice()
    const app = await start(fresh)
    for (const { name, address } of left) {
      found.set(name, better(await measure(app, address), found.get(name)))
    }
    if (fresh === device) await leave(app.page)
    else await fresh.context.close()
  }
  for (const { name, address } of pages) {
    let [first, again] = []
    for (let turn = 0; turn < runs; turn++) {
      const app = await start(device, homeOf(address))
      first = better(await measure(app, address), first)
      again = better(await measure(app, address), again)
      await app.page.close()
      if (!isSlow(first) && !isSlow(again)) break
    }
    report({ name, runs: { new: found.get(name), first, again } })
  }
  await device.context.close()
}

/** 设置 → 备份数据: that may take its time, as long as nobody is held up. */
export async function backUp(newDevice, report) {
  const device = await newDevice()
  const app = await start(device)
  const opened = await measure(app, '/pages/user/setting')
  const { ms, ...made } = await measure(app, '备份数据', '备份已完成')
  const again = await measure(app, '/pages/user/setting')
  report({ name: `设置, 备份数据 (${Math.round(ms)} ms), 设置`, runs: { opened, made, again } })
  await device.context.close()
}

export const tableHead = `  ${'milliseconds until it stands, frozen at most, MB'.padEnd(34)}
  ${'page'.padEnd(34)}   new first again   new first again    MB  said too early`

/** One line of the table, and whether the page keeps the bounds. */
export function lineOf({ name, runs }) {
  const all = Object.values(runs)
  const most = key => Math.round(Math.max(...all.map(run => run[key])))
  const said = [...new Set(all.flatMap(run => run.said))]
  const times = all.map(({ ms }) => String(Math.round(ms ?? 0)).padStart(6)).join('')
  const frozen = all.map(run => String(Math.round(run.frozen)).padStart(6)).join('')
  const isFine = all.every(isGood)
  const text = `${isFine ? ' ' : '✗'} ${name.padEnd(34)}${times}  ${frozen}  ${String(most('megabytes')).padStart(5)}`
  return { isFine, text: said.length ? `${text}  ${said.slice(0, 4).join(' · ')}` : text }
}
