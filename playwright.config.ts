import process from 'node:process'
import { defineConfig, devices } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

const executablePath = await findChromium()
process.env.TZ = 'Asia/Shanghai' // a test's today is the browser's

export default defineConfig({
  testDir: 'journeys',
  testMatch: '**/*.spec.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  // a busy machine takes its time; nothing waits longer than it must
  timeout: 120_000,
  expect: { timeout: 30_000 },
  reporter: [['list'], ['json', { outputFile: 'test-results/journeys.json' }]],
  use: {
    ...devices['Pixel 7'],
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    contextOptions: { reducedMotion: 'reduce' },
    timezoneId: process.env.TZ,
    launchOptions: executablePath ? { executablePath } : {},
  },
})
