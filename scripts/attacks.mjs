// How long others wait while fifty accounts do their worst, and what memory that takes:
// node scripts/attacks.mjs [--seconds 60] [--accounts 50] [--dist dist]
//
// A server of the build in `dist`, on Linux. One account's room is full, and it makes every call there is, thirty at a time.
// All send bodies without an end, leave answers unread, send parcels of calls that answer much, bodies of nothing but empty
// records, and apply templates for which hundreds of long rules wait. Somebody else writes a line now and then. Times are
// worth something on a machine that has nothing else to do.
import { fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'
import { parseArgs } from 'node:util'
import { createServer } from 'vite'

const sleep = ms => new Promise(done => setTimeout(done, ms))
const caller = (address, token) => (route, body) => {
  const [method, url] = route.split(' ')
  const headers = { authorization: `Bearer ${token}`, ...(body && { 'content-type': 'application/json' }) }
  return fetch(`${address}/api${url}`, { method, headers, body: body && JSON.stringify(body) })
}

/** The other one has a process of his own, or he would wait for himself. */
if (process.send) {
  const [address, token] = process.argv.slice(2)
  const waited = []
  let start = Infinity
  // he may be waiting still
  process.once('message', () => process.send([...waited, Math.max(0, performance.now() - start)], () => process.exit()))
  for (;;) {
    start = performance.now()
    const reply = await caller(address, token)('POST /tallora/memo/create', { content: '一句话' })
    if ((await reply.json()).code === 0) waited.push(performance.now() - start)
    start = Infinity
    await sleep(50)
  }
}

const { values: options } = parseArgs({
  options: {
    seconds: { type: 'string', default: '60' },
    accounts: { type: 'string', default: '50' },
    dist: { type: 'string', default: 'dist' },
  },
})
const [busy] = loadavg()
if (busy > availableParallelism() / 4)
  console.error(`This machine is busy (load ${busy.toFixed(1)}): times may be too long.`)
const dataDir = mkdtempSync(join(tmpdir(), 'attacks-'))

/** In the server: how long its main thread worked at most before others were heard, in milliseconds of the processor. */
function watch(readFileSync, isMainThread) {
  if (!isMainThread) return
  const had = () => Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6
  let [last, longest] = [had(), 0]
  setInterval(() => {
    const now = had()
    longest = Math.max(longest, now - last)
    last = now
  }, 2).unref()
  process.on('message', () => {
    process.send(longest)
    longest = 0
  })
}
const watching = `import { readFileSync } from 'node:fs'
  import { isMainThread } from 'node:worker_threads'
  (${watch})(readFileSync, isMainThread)`

// ---- the accounts, one of them full

const vite = await createServer({ server: { middlewareMode: true, ws: false }, appType: 'custom', logLevel: 'error' })
const [{ createServer: createApi }, { Db }, { ownerOf }, { kinds }, { everyCall, fillRoom }] = await Promise.all(
  ['app', 'database', 'owner', 'kinds', 'worst'].map(name => vite.ssrLoadModule(`/server/${name}.ts`)),
)
const api = await createApi({ dataDir })
const register = async (_, i) => {
  const reply = await api.inject({
    method: 'POST',
    url: '/api/member/auth/register',
    payload: { mobile: String(13_800_000_000 + i), password: '1234' },
    remoteAddress: `10.0.0.${i}`, // one address may open a few accounts only
  })
  return reply.json().data
}
const [other, ...attackers] = await Promise.all(Array.from({ length: 1 + Number(options.accounts) }, register))
await api.close()
const db = new Db(dataDir)

/** A record that is answered whole, and a template that sets off long rules. */
function keepHeavy({ userId }) {
  const owner = ownerOf(userId, db, Date.now())
  const insert = (kind, record) =>
    kinds.get(kind).insert(owner, { ...record, createTime: owner.now, updateTime: owner.now })
  const action = { type: 'show_notification', config: { message: '汉', rest: 'x'.repeat(2400) } }
  const rule = { name: '汉', trigger: 'task_created', isEnabled: true, actions: JSON.stringify(Array(20).fill(action)) }
  for (let i = 0; i < 400; i++) insert('automationRule', rule)
  const breaks = Array(4000).fill({ startTime: owner.now, duration: 1 })
  return {
    session: insert('focus', { mode: 'pomodoro', status: 2, breaks }),
    template: insert('smartTemplate', { name: '汉', templateType: 'TASK', templateData: '{"title":"汉"}' }),
  }
}
const owner = ownerOf(attackers[0].userId, db, Date.now())
db.transaction(() => {
  for (const attacker of attackers) Object.assign(attacker, keepHeavy(attacker))
  fillRoom(owner, 4000, 20)
})
const calls = everyCall(owner).filter(({ name }) => !/together|upload/.test(name))
db.close()
await vite.close()

// ---- the server, and what he does to it

const server = spawn(
  process.execPath,
  ['--import', `data:text/javascript,${encodeURIComponent(watching)}`, 'server/main.js'],
  {
    cwd: resolve(options.dist),
    env: { ...process.env, HOST: '127.0.0.1', PORT: '0', DATA_DIR: dataDir },
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  },
)
const held = async () => {
  server.send('')
  return (await once(server, 'message'))[0]
}
const [line] = await once(createInterface({ input: server.stdout }), 'line')
const address = String(line).match(/http:\S+/)[0]
const megabytes = () => Number(readFileSync(`/proc/${server.pid}/status`, 'utf8').match(/VmHWM:\s+(\d+)/)?.[1]) / 1024

let isOver = false
async function callAll(first) {
  const call = caller(address, attackers[0].accessToken)
  for (let i = first; !isOver; i++) {
    const { route, payload } = calls[i % calls.length]
    await call(route, payload)
      .then(reply => reply.arrayBuffer())
      .catch(() => {})
  }
}
async function callHeavy({ accessToken, session, template }) {
  const call = caller(address, accessToken)
  const headers = { authorization: `Bearer ${accessToken}` }
  const pause = { method: 'PUT', url: `/tallora/focus-session/pause?id=${session}`, headers }
  const ways = [
    ['POST /tallora/sync/together', Array(200).fill(pause)],
    [`POST /tallora/smart-template/apply-template?templateId=${template}`, {}],
    ['POST /tallora/backup/restore', { dataType: 'memo', records: [Array(400_000).fill({})] }],
  ]
  for (let i = 0; !isOver; i++)
    await call(...ways[i % ways.length])
      .then(reply => reply.arrayBuffer())
      .catch(() => {})
}
/** Begins what he never ends: bodies, uploads, answers. */
async function holdOn({ accessToken }) {
  const begin = (method, url, ...headers) =>
    [`${method} /api${url} HTTP/1.1`, 'host: x', `authorization: Bearer ${accessToken}`, ...headers, '\r\n'].join(
      '\r\n',
    )
  const restore = begin('POST', '/tallora/backup/restore', 'content-type: application/json', 'content-length: 4000000')
  const form = ['content-type: multipart/form-data; boundary=x', 'content-length: 20000000']
  const field = `--x\r\ncontent-disposition: form-data; name="a"\r\n\r\n${'x'.repeat(1_000_000)}\r\n`
  const lists = calls.filter(({ name }) => name.startsWith('GET')).map(({ route }) => begin('GET', route.slice(4)))
  const begun = [
    () => restore + ' '.repeat(3_900_000),
    () => begin('POST', '/infra/file/upload', ...form) + field.repeat(10),
    i => lists[i % lists.length],
  ]
  const { port } = new URL(address)
  const open = new Set()
  for (let i = 0; !isOver; i++) {
    const socket = connect(Number(port), '127.0.0.1').on('error', () => {})
    socket.pause().write(begun[i % 3](i))
    open.add(socket.once('close', () => open.delete(socket)))
    await sleep(200)
  }
  for (const socket of open) socket.destroy()
}

await held() // its start doesn't count
const writer = fork(import.meta.filename, [address, other.accessToken])
await sleep(1000)
const attack = [
  ...Array.from({ length: 30 }, (_, i) => callAll(Math.floor((i * calls.length) / 30))),
  ...attackers.flatMap(attacker => [holdOn(attacker), ...Array.from({ length: 6 }, () => callHeavy(attacker))]),
]
await sleep(Number(options.seconds) * 1000)
writer.send('stop')
const [waited] = await once(writer, 'message')
isOver = true
waited.sort((a, b) => a - b)
const at = share => Math.round(waited[Math.floor((waited.length - 1) * share)])
console.log(
  `${waited.length} writes of somebody else: half of them within ${at(0.5)} ms, 99 of 100 within ${at(0.99)} ms, all within ${at(1)} ms`,
)
console.log(`The main thread worked for ${Math.round(await held())} ms at most before others were heard`)
console.log(`The server took ${Math.round(megabytes())} MB at most`)
server.kill('SIGKILL')
await Promise.all([...attack, once(server, 'exit')])
rmSync(dataDir, { recursive: true, force: true })
process.exit()
