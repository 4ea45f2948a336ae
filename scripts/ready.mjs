// Makes a checkout ready to run: installs packages and builds, each only when what it depends on has changed. What ran
// until now goes on where that fails. Plain Node without packages, old ones too: it runs before there are any.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { fileURLToPath } from 'node:url'

const [major, minor] = process.versions.node.split('.').map(Number)
if (!(major === 20 ? minor >= 19 : major === 22 ? minor >= 13 : major >= 24)) {
  console.error(`Needs Node 20.19+, 22.13+ or 24+. This is ${process.version}.`)
  process.exit(1)
}

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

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

/** The build that runs, and the place where the next one is made. */
const [dist, next] = ['dist', join('node_modules', '.dist')]
const stampOf = folder => join(folder, '.ready')
const isWhole = folder => existsSync(stampOf(folder))
/** Where a build keeps its packages while others take their place. */
const own = join(dist, 'node_modules')
const hasOneThatRuns = () => isWhole(dist) && (existsSync(own) || isWhole('node_modules'))
const event = process.env.npm_lifecycle_event

/** Fills `folder` by these steps, unless it says that they last succeeded for the same inputs. Answers whether it did. */
function ensure(title, folder, inputs, { into = folder, steps, settings = [], prepare = () => {} }) {
  const now = fingerprint(inputs, [process.version, process.platform, process.arch, ...settings].join(' '))
  if (isWhole(folder) && readFileSync(stampOf(folder), 'utf8') === now) return false
  console.log(title)
  prepare()
  rmSync(stampOf(into), { force: true }) // what is left after a failure fits no state of the inputs
  // our PROXY is the web server in front; npm would ask it for packages
  const env = { ...process.env, DIST: next, PROXY: undefined }
  for (const args of steps) {
    const { status } = spawnSync(process.execPath, args, { stdio: 'inherit', env })
    if (status === 0) continue
    if (event === 'prestart' && hasOneThatRuns()) {
      rmSync(into, { recursive: true, force: true }) // it may have filled the disk
      console.error('\nThe new version could not be installed. The one that ran goes on; the next start tries again.')
      process.exit()
    }
    if (event === 'pretest') console.log('\n0 passed, 1 failed')
    process.exit(status ?? 1)
  }
  writeFileSync(stampOf(into), now)
  return true
}

/** The machine may go down at any moment: then the next start does the rest. */
function replaceBuild() {
  rmSync(stampOf(dist), { force: true })
  rmSync(dist, { recursive: true, force: true })
  renameSync(next, dist)
}
if (isWhole(next) && !isWhole(dist)) replaceBuild()

const npm = process.env.npm_execpath
if (!npm) throw new Error('Run this through npm: npm start, npm test')
// People wait for the server: a registry that is away isn't asked for long. One that takes a call and never answers would
// hold up the installation for hours, so it is asked for something small first, which prints nothing.
const question = [npm, 'view', 'vite', 'none', '--fetch-retries=0', '--fetch-timeout=20000']
ensure('Installing packages (the first time takes a minute or two) …', 'node_modules', ['package-lock.json'], {
  steps: [
    ...(event === 'prestart' && hasOneThatRuns() ? [question] : []),
    [npm, 'ci', '--no-audit', '--no-fund', ...(isWhole(dist) ? ['--fetch-retries=1'] : [])],
  ],
  prepare() {
    if (hasOneThatRuns() && !existsSync(own)) renameSync('node_modules', own)
  },
})
const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']
const inputs = ['index.html', 'package-lock.json', 'app', 'core', 'server', 'vite.config.ts']
const settings = Object.entries(process.env)
  .filter(([name]) => name.startsWith('VITE_'))
  .sort()
  .map(setting => setting.join('='))
if (process.argv[2] !== 'install')
  if (ensure('Building …', dist, inputs, { into: next, steps: [vite, [...vite, '--ssr']], settings })) replaceBuild()
