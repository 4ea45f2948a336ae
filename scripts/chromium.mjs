// Finds a Chromium for the browser tests; run as a program, installs Debian's when there is none.
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import process from 'node:process'

// the headless shell first: it starts three times as fast and lets test workers run in parallel
const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

export async function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(dir => names.map(name => join(dir, name)))
    .find(existsSync)
  if (onPath) return onPath
  const { chromium } = await import('playwright-core')
  return [chromium.executablePath()].find(existsSync)
}

/** The app draws Chinese text and emoji signs; without these fonts every picture shows boxes. */
function lacksFonts() {
  try {
    const fonts = query => execFileSync('fc-list', [query, 'family'], { encoding: 'utf8' }).trim()
    return !fonts(':lang=zh-cn') || !fonts(':charset=1f4c5')
  } catch {
    return true
  }
}

if (process.argv[1] === import.meta.filename) {
  const canInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  const browser = await findChromium()
  if (!browser && !canInstall) {
    console.error(
      'The browser tests need a Chromium. Set CHROMIUM to its path, install one, or run: npx playwright install chromium',
    )
    process.exit(1)
  }
  const packages = [
    ...(browser ? [] : ['chromium-headless-shell']),
    ...(canInstall && lacksFonts() ? ['fonts-noto-cjk', 'fonts-noto-color-emoji'] : []),
  ]
  if (packages.length) {
    console.log(`Installing ${packages.join(', ')} …`)
    const apt = (...args) =>
      execFileSync('apt-get', ['-qq', '-y', '-o', 'DPkg::Lock::Timeout=300', '-o', 'Acquire::Retries=3', ...args], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
    apt('update')
    apt('install', '--no-install-recommends', ...packages)
  }
}
