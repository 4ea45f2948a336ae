// Makes a checkout ready to run: installs packages and builds, each only when what it depends on has changed.
// Plain Node without packages: it runs before there are any.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'

process.chdir(join(import.meta.dirname, '..'))

function fingerprint(paths, salt = '') {
  const hash = createHash('sha256').update(salt)
  const add = path => {
    if (path.endsWith('.test.ts') || path === join('app', 'components.d.ts')) return
    if (statSync(path).isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name))
    else hash.update(`${path}\0`).update(readFileSync(path))
  }
  paths.filter(existsSync).forEach(add)
  return hash.digest('hex')
}

/** Runs `steps` unless `stamp` says that they last succeeded for the same inputs. */
function ensure(title, stamp, inputs, steps, settings = []) {
  const now = fingerprint(inputs, [process.version, process.platform, process.arch, ...settings].join(' '))
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return
  console.log(title)
  rmSync(stamp, { force: true }) // what is left after a failure fits no state of the inputs
  for (const args of steps) {
    const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' })
    if (status === 0) continue
    if (process.env.npm_lifecycle_event === 'pretest') console.log('\n0 passed, 1 failed')
    process.exit(status ?? 1)
  }
  writeFileSync(stamp, now)
}

const npm = process.env.npm_execpath
if (!npm) throw new Error('Run this through npm: npm start, npm test')
const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']
ensure(
  'Installing packages (the first time takes a minute or two) …',
  'node_modules/.ready',
  ['package-lock.json'],
  [[npm, 'ci', '--no-audit', '--no-fund']],
)
if (process.argv[2] !== 'install')
  ensure(
    'Building …',
    'dist/.ready',
    ['index.html', 'package-lock.json', 'app', 'core', 'server', 'vite.config.ts'],
    [vite, [...vite, '--ssr']],
    Object.entries(process.env)
      .filter(([name]) => name.startsWith('VITE_'))
      .sort()
      .map(setting => setting.join('=')),
  )
