import process from 'node:process'
import { createServer } from './app'
import { outboxOf } from './member/codes'
import { serveApp } from './pages'
import { usual } from './settings'

const {
  HOST: host = '127.0.0.1',
  PORT = '5180',
  DATA_DIR: dataDir = usual.dataDir,
  RECORD_KEY: recordKey = '',
  PROXY: proxy = '',
} = process.env

function numberFrom(name: string, otherwise: number) {
  const number = Number(process.env[name] || otherwise)
  if (number > 0) return number
  console.error(`${name} 应是大于 0 的数字，现在是 ${process.env[name]}。`)
  process.exit(1)
}

/** What whoever starts the server can mend himself. */
const troubles: Record<string, string> = {
  EADDRINUSE: `端口 ${PORT} 已被占用：请关掉占用它的程序，或用 PORT 指定另一个端口。`,
  EADDRNOTAVAIL: `这台机器没有地址 ${host}：请检查 HOST。`,
  ENOTFOUND: `这台机器没有地址 ${host}：请检查 HOST。`,
  EACCES: `没有权限使用端口 ${PORT} 或数据文件夹 ${dataDir}：请检查 PORT 和 DATA_DIR。`,
  ERR_SOCKET_BAD_PORT: `PORT 应是 0 到 65535 的数字，现在是 ${PORT}。`,
}
const damaged = `数据库 ${dataDir}/tallora.db 已损坏：请用最近的备份恢复 DATA_DIR。`
const notAnAddress = `PROXY 应是前置网页服务器的地址，现在是 ${proxy}。`
const unwritable = `数据文件夹 ${dataDir} 无法写入：请检查 DATA_DIR。`

try {
  const app = await createServer({
    dataDir,
    recordKey,
    proxy,
    tries: numberFrom('TRIES', usual.tries),
    fileRoom: numberFrom('FILE_ROOM', usual.fileRoom),
    recordRoom: numberFrom('RECORD_ROOM', usual.recordRoom),
  })
  serveApp(app)
  const address = await app.listen({ host, port: Number(PORT), backlog: 4096 })
  console.log(`澄序记 ${address}`)
  console.log(`短信验证码写在 ${outboxOf(dataDir)}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => {
      void app.close().then(() => process.exit(0))
      // browsers hold connections on which they have asked nothing yet
      setTimeout(() => app.server.closeAllConnections(), 1000)
    })
} catch (error) {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  const isFolder = /^(SQLITE_(CANTOPEN|READONLY|PERM)|EROFS|ENOTDIR|EEXIST|ENOSPC|EPERM)/.test(code)
  const isDamaged = /^SQLITE_(CORRUPT|NOTADB)/.test(code)
  const isProxy = error instanceof TypeError && /^invalid (IP|range)/.test(error.message)
  const trouble = troubles[code] ?? ((isFolder && unwritable) || (isDamaged && damaged) || (isProxy && notAnAddress))
  if (!trouble) throw error
  console.error(trouble)
  process.exit(1)
}
