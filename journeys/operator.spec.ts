import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import process from 'node:process'
import { expect, test } from './fixture'

test('the server is told twice to stop, by systemd and by npm: it ends once, with all in its place', async ({}, info) => {
  const env = { ...process.env, PORT: '0', DATA_DIR: info.outputPath('data') }
  const server = spawn(process.execPath, [`${process.env.DIST ?? 'dist'}/server/main.js`], { env })
  const [line] = await once(server.stdout, 'data')
  const { port } = new URL(String(line).match(/http:\S+/)![0])
  await once(
    connect(Number(port), '127.0.0.1').on('error', () => {}),
    'connect',
  ) // a browser's, which takes a second
  const ended = once(server, 'exit')
  // two of a kind would become one where the server hasn't yet heard the first
  for (const signal of ['SIGTERM', 'SIGINT'] as const) server.kill(signal)
  expect(await ended).toEqual([0, null])
  expect(['tallora.db', 'tallora.db-wal'].map(name => existsSync(join(env.DATA_DIR, name)))).toEqual([true, false])
})
