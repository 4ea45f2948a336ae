import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { setPriority } from 'node:os'
import process from 'node:process'
import { setFlagsFromString } from 'node:v8'
import { isMainThread } from 'node:worker_threads'
import { createServer, serveSurveys } from './app'
import { isCopyDue, makeCopy } from './copy'
import { outboxOf } from './member/codes'
import { renewKey } from './newKey'
import { serveApp } from './pages'
import { usual } from './settings'
import { codeOf, Trouble, troubleOf } from './troubles'

const minute = 60_000

const {
  HOST: host = '127.0.0.1',
  PORT = '5180',
  DATA_DIR: dataDir = usual.dataDir,
  RECORD_KEY: recordKey = '',
  PROXY: proxy = '',
  MOCK_PAY: mockPay = 'on',
  PUSH_SERVICES: pushServices = usual.pushServices.join(),
} = process.env

function numberFrom(name: string, otherwise: number) {
  const number = Number(process.env[name] || otherwise)
  if (number > 0) return number
  console.error(`${name} 应是大于 0 的数字，现在是 ${process.env[name]}。`)
  process.exit(1)
}

if (!['on', 'off'].includes(mockPay)) {
  console.error(`MOCK_PAY 应是 on 或 off，现在是 ${mockPay}。`)
  process.exit(1)
}

/** What else whoever starts the server can mend himself. */
const troubles: Record<string, string> = {
  EADDRINUSE: `端口 ${PORT} 已被占用：请关掉占用它的程序，或用 PORT 指定另一个端口。`,
  EADDRNOTAVAIL: `这台机器没有地址 ${host}：请检查 HOST。`,
  ENOTFOUND: `这台机器没有地址 ${host}：请检查 HOST。`,
  EACCES: `没有权限使用端口 ${PORT} 或数据文件夹 ${dataDir}：请检查 PORT 和 DATA_DIR，里面的文件也要属于运行服务器的用户。`,
  ERR_SOCKET_BAD_PORT: `PORT 应是 0 到 65535 的数字，现在是 ${PORT}。`,
}

function sentenceFor(error: unknown) {
  if (error instanceof Trouble) return error.message
  if (error instanceof TypeError && /^invalid (IP|range)/.test(error.message))
    return `PROXY 应是前置网页服务器的地址，现在是 ${proxy}。`
  return troubles[codeOf(error)] ?? troubleOf(error)?.mend(dataDir)
}

async function serve() {
  // or the memory grows to four times what is in use before anything is cleared away
  setFlagsFromString('--heap-growing-percent=50')
  const app = await createServer({
    dataDir,
    recordKey,
    proxy,
    tries: numberFrom('TRIES', usual.tries),
    fileRoom: numberFrom('FILE_ROOM', usual.fileRoom),
    recordRoom: numberFrom('RECORD_ROOM', usual.recordRoom),
    simulatedPayment: mockPay === 'on',
    pushServices: pushServices.split(','),
    script: import.meta.filename,
  })
  serveApp(app)
  const address = await app.listen({ host, port: Number(PORT), backlog: 4096 })
  let stopped = 0
  function stop() {
    const now = performance.now()
    if (stopped && now - stopped > 1000) process.exit(1) // whoever asks again doesn't want to wait
    if (stopped) return // systemd tells npm, too, which passes it on
    stopped = now
    void app.close().then(() => process.exit(0))
    // browsers hold connections on which they have asked nothing yet
    setTimeout(() => app.server.closeAllConnections(), 1000)
  }
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, stop)
  // whoever reads this may stop it at once
  console.log(`澄序记 ${address}`)
  console.log(`短信验证码写在 ${outboxOf(dataDir)}`)
  // each night once: what failed is told, and tried again in the next
  let last = 0
  setInterval(() => {
    if (!isCopyDue(dataDir, Date.now(), last)) return
    last = Date.now()
    spawn(process.execPath, [import.meta.filename, 'copy'], { stdio: 'inherit' })
  }, 10 * minute)
}

function copy() {
  if (!existsSync(dataDir)) throw new Trouble(`没有数据文件夹 ${dataDir}：请检查 DATA_DIR。`)
  setPriority(19) // people come first
  makeCopy(dataDir, recordKey)
}

const [, , command = '', said] = process.argv
const commands: Record<string, () => unknown> = {
  '': serve,
  copy,
  'new-key': () => console.log(renewKey(dataDir, recordKey, said).join('\n')),
}

try {
  if (!isMainThread) serveSurveys()
  else await (commands[command] ?? serve)()
} catch (error) {
  const sentence = sentenceFor(error)
  if (!sentence) throw error
  console.error(sentence)
  process.exit(1)
}
