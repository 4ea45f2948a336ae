// Runs everything that must hold: types, lint and format, then unit, server and browser tests; one line sums them up.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'

process.chdir(join(import.meta.dirname, '..'))
rmSync('test-results', { recursive: true, force: true })
mkdirSync('test-results')

let passed = 0
let failed = 0
let skipped = 0
const run = (title, ...args) => {
  console.log(`\n${title}`)
  return spawnSync(process.execPath, args, { stdio: 'inherit' }).status === 0
}
/** A check without a count of its own counts as one test. */
const check = (...step) => (run(...step) ? passed++ : failed++)
/** A runner that ends badly without a failed test, for want of a browser say, counts as one failure. */
function suite(report, counts, ...step) {
  const fine = run(...step)
  let seen = { passed: 0, failed: 0, skipped: 0 }
  try {
    seen = counts(JSON.parse(readFileSync(report, 'utf8')))
  } catch {}
  passed += seen.passed
  failed += seen.failed || (fine ? 0 : 1)
  skipped += seen.skipped
}

check('Lint and format', 'node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings')
check('Types', 'node_modules/vue-tsc/bin/vue-tsc.js', '--noEmit')
suite(
  'test-results/units.json',
  ({ numPassedTests, numFailedTests, numPendingTests }) => ({
    passed: numPassedTests,
    failed: numFailedTests,
    skipped: numPendingTests,
  }),
  'Unit and server tests',
  'node_modules/vitest/vitest.mjs',
  'run',
  '--reporter=default',
  '--reporter=json',
  '--outputFile.json=test-results/units.json',
)
if (run('Chromium', 'scripts/chromium.mjs'))
  suite(
    'test-results/journeys.json',
    ({ stats }) => ({ passed: stats.expected, failed: stats.unexpected + stats.flaky, skipped: stats.skipped }),
    'Browser tests',
    'node_modules/@playwright/test/cli.js',
    'test',
  )
else failed++

console.log(`\n${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
process.exitCode = failed ? 1 : 0
