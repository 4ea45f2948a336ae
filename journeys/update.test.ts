// A newer version was fetched, and can't be installed: the one that ran goes on.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { expect, onTestFinished, test } from 'vitest'

/** It empties the folder first, as the real one does. Where the registry is silent, it would wait for each package. */
const npm = `
import { copyFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
const isSilent = process.env.FAULT === 'silent registry'
if (process.env.PROXY) throw new Error('It would ask there for packages')
if (process.argv[2] === 'view') process.exit(isSilent ? 1 : 0)
if (isSilent) writeFileSync('waits', '')
rmSync('node_modules', { recursive: true, force: true })
mkdirSync('node_modules/vite/bin', { recursive: true })
if (process.env.FAULT === 'no registry') process.exit(1)
copyFileSync('vite.mjs', 'node_modules/vite/bin/vite.js')`
const vite = `
import { copyFileSync, mkdirSync } from 'node:fs'
const folder = process.env.DIST + (process.argv.includes('--ssr') ? '/server' : '/app')
mkdirSync(folder, { recursive: true })
if (process.env.FAULT === 'no memory' && folder.endsWith('server')) process.exit(1)
copyFileSync('package-lock.json', folder + '/version')`

test('until a new version is whole the last one runs, with its packages', () => {
  const folder = mkdtempSync(join(tmpdir(), 'update-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const at = (...names: string[]) => join(folder, ...names)
  mkdirSync(at('scripts'))
  copyFileSync('scripts/ready.mjs', at('scripts/ready.mjs'))
  const files = { 'npm.mjs': npm, 'vite.mjs': vite, 'package.json': '{"type":"module"}' }
  for (const [name, text] of Object.entries(files)) writeFileSync(at(name), text)
  const fetch = (version: string) => writeFileSync(at('package-lock.json'), version)
  function start(fault = '', event = 'prestart') {
    const env = {
      ...process.env,
      npm_execpath: at('npm.mjs'),
      npm_lifecycle_event: event,
      FAULT: fault,
      PROXY: '127.0.0.1',
    }
    const { status, stdout } = spawnSync(process.execPath, ['scripts/ready.mjs'], {
      cwd: folder,
      env,
      encoding: 'utf8',
    })
    return { isFine: status === 0, stdout }
  }
  const running = () => {
    const hasPackages = [at('dist'), folder].some(place => existsSync(join(place, 'node_modules/vite/bin/vite.js')))
    return hasPackages && ['app', 'server'].map(part => readFileSync(at('dist', part, 'version'), 'utf8')).join()
  }

  fetch('1')
  expect([start('no registry').isFine, start().isFine, running()]).toEqual([false, true, '1,1'])
  fetch('2')
  for (const fault of ['silent registry', 'no registry', 'no registry', 'no memory', 'no memory'])
    expect([start(fault).isFine, running()]).toEqual([true, '1,1'])
  expect(existsSync(at('waits'))).toBe(false)
  expect(start('no memory', 'pretest')).toMatchObject({ isFine: false, stdout: /0 passed, 1 failed/ })
  expect([start().isFine, running()]).toEqual([true, '2,2'])
  expect(existsSync(at('dist/node_modules'))).toBe(false)
})
