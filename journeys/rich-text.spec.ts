// Stored HTML, cleaned in a real browser: what a text may do is decided there.
import { fileURLToPath } from 'node:url'
import { expect, test } from '@playwright/test'
import { build } from 'vite'

/**
 * This gives only the types. The value is a global that the built script creates under the name
 * 'cleaner'.
 */
declare const cleaner: typeof import('../app/marlo/components/m-rich-text/clean')

test('a stored text keeps its looks and loses whatever could run or pass for the app', async ({ page }) => {
  const entry = fileURLToPath(new URL('../app/marlo/components/m-rich-text/clean.ts', import.meta.url))
  const lib = { entry, name: 'cleaner', formats: ['iife' as const] }
  // Vite returns one result, a list of them or a watcher. Flattening makes the first two alike,
  // and the check below turns away whatever has no output.
  const [built] = [await build({ configFile: false, logLevel: 'error', build: { lib, write: false } })].flat()
  if (!built || !('output' in built)) throw new Error('The build gave no file')
  await page.addScriptTag({ content: built.output[0].code })

  const cases = {
    '<p style="color: red">好<b>茶</b></p>': '<p style="color: red">好<b>茶</b></p>',
    '<img src="/a.png" onerror="alert(1)">': '<img src="https://files/a.png" loading="lazy">',
    '<a href="javascript:alert(1)">x</a>': '<a>x</a>',
    '<a href="/pages/goods/index?id=5">x</a>': '<a href="/pages/goods/index?id=5">x</a>',
    '好<script>alert(1)</script><style>*{display:none}</style>': '好',
    '<form action="https://evil.example"><input name="password"></form>': '',
    '<iframe src="https://evil.example"></iframe><svg onload="alert(1)"></svg>': '',
    '<button class="van-button" id="app">x</button>': 'x',
  }
  // Each text is cleaned inside the page, because the browser's own parser decides what the markup
  // becomes.
  for (const [html, safe] of Object.entries(cases))
    expect(await page.evaluate(html => cleaner.clean(html, path => `https://files${path}`), html)).toBe(safe)
})
