// How long others wait while one account does its worst: node scripts/attacks.mjs [--seconds 60] [--dist dist]
//
// A server of the build in `dist`, on Linux, with somebody whose room is full. He makes every call there is, thirty at a
// time, sends bodies without an end and leaves answers unread. Somebody else writes a line now and then. Times are worth
// something on a machine that has nothing else to do.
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
  options: { seconds: { type: 'string', default: '60' }, dist: { type: 'string', default: 'dist' } },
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

// ---- two accounts, one of them full

const vite = await createServer({ server: { middlewareMode: true, ws: false }, appType: 'custom', logLevel: 'error' })
const [{ createServer: createApi }, { Db }, { ownerOf }, { everyCall, fillRoom }] = await Promise.all(
  ['app', 'database', 'owner', 'worst'].map(name => vite.ssrLoadModule(`/server/${name}.ts`)),
)
const api = await createApi({ dataDir })
const register = async mobile => {
  const reply = await api.inject({
    method: 'POST',
    url: '/api/member/auth/register',
    payload: { mobile, password: '1234' },
  })
  return reply.json().data
}
const [attacker, other] = [await register('13800000001'), await register('13800000002')]
await api.close()
const db = new Db(dataDir)
const owner = ownerOf(attacker.userId, db, Date.now())
db.transaction(() => fillRoom(owner, 4000, 20))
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
  const call = caller(address, attacker.accessToken)
  for (let i = first; !isOver; i++) {
    const { route, payload } = calls[i % calls.length]
    await call(route, payload)
      .then(reply => reply.arrayBuffer())
      .catch(() => {})
  }
}
/** Begins what he never ends: bodies, uploads, answers. */
async function holdOn() {
  const begin = (method, url, ...headers) =>
    [
      `${method} /api${url} HTTP/1.1`,
      'host: x',
      `authorization: Bearer ${attacker.accessToken}`,
      ...headers,
      '\r\n',
    ].join('\r\n')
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
    await sleep(50)
  }
  for (const socket of open) socket.destroy()
}

await held() // its start doesn't count
const writer = fork(import.meta.filename, [address, other.accessToken])
await sleep(1000)
const attack = [...Array.from({ length: 30 }, (_, i) => callAll(Math.floor((i * calls.length) / 30))), holdOn()]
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
server.kill()
await Promise.race([Promise.all(attack), once(server, 'exit')])
rmSync(dataDir, { recursive: true, force: true })
process.exit()
