// A server of a build, with a data folder of its own, and people who are signed in there.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import process from 'node:process'
import { createInterface } from 'node:readline'

export async function startServer(dist) {
  const dataDir = mkdtempSync(join(tmpdir(), 'speed-'))
  // Port 0 lets the system choose a free one, so several servers can run side by side. The address
  // is therefore known only from what the server prints.
  const running = spawn(process.execPath, ['server/main.js'], {
    cwd: resolve(dist),
    env: { ...process.env, HOST: '127.0.0.1', PORT: '0', DATA_DIR: dataDir, TRIES: '10000' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The first line printed must hold the address; without one, the match below is null and the
  // start fails.
  const [line] = await once(createInterface({ input: running.stdout }), 'line')
  const address = String(line).match(/http:\S+/)[0]

  async function call(path, body, headers = {}) {
    const reply = await fetch(`${address}/api${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', ...headers },
      ...(body && { body: JSON.stringify(body) }),
    })
    // Hands back only the `data` of an answer, whatever its status.
    return (await reply.json()).data
  }
  let people = 0
  /** Somebody new, and what a device holds on which he is signed in. */
  async function person() {
    // Numbers count up from 13900000000, so nobody registers twice on this server.
    const mobile = String(13_900_000_000 + people++)
    const session = await call('/member/auth/register', { mobile, password: '1234' })
    const { userId, accessToken } = session
    const origin = { token: accessToken, 'refresh-token': session.refreshToken }
    const stored = { ...origin, 'token-expire-time': session.expiresTime, 'user-id': userId }
    // Each value is stored as JSON, so a token lies there in quotation marks.
    const localStorage = Object.entries(stored).map(([name, value]) => ({ name, value: JSON.stringify(value) }))
    const storageState = { cookies: [], origins: [{ origin: address, localStorage }] }
    const authorization = `Bearer ${accessToken}`
    return { mobile, userId, authorization, storageState, call: (path, body) => call(path, body, { authorization }) }
  }
  async function stop() {
    running.kill()
    // The folder may go only after the process has ended, as it still has its database open until
    // then.
    await once(running, 'exit')
    rmSync(dataDir, { recursive: true, force: true })
  }
  /** It takes every call, and answers none. */
  const pause = () => running.kill('SIGSTOP')
  // Must follow every `pause` before `stop`: a halted process doesn't act on the ordinary signal
  // to end, and `stop` would wait for its exit.
  const goOn = () => running.kill('SIGCONT')
  return { address, dataDir, person, stop, pause, goOn }
}
