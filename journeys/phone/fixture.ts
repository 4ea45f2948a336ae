// A small app that shows nothing but the phone, built in memory and served for each test worker.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { test as base } from '@playwright/test'
import vue from '@vitejs/plugin-vue'
import { build } from 'vite'

/**
 * Resolves against this file, so the folder the tests are started from does not matter.
 */
const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }

interface Site {
  address: string
  /** As after a new release: the file of this name is gone until the app starts afresh. */
  release(name: string): void
}

/**
 * Worker scope means one build and one server for all tests of a worker, so a name given to
 * release stays in force until the start page is fetched again.
 */
export const test = base.extend<object, { site: Site }>({
  site: [
    async ({}, use) => {
      const built = await build({
        root: at('.'),
        configFile: false,
        logLevel: 'error',
        plugins: [vue()],
        resolve: { alias: { '@': at('../../app') } },
        build: { write: false, minify: false },
      })
      // Vite's build may also return an array or a watcher, and neither has an output of its own.
      if (!('output' in built)) throw new Error('The build gave no files')
      const files = new Map(
        built.output.map(file => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]),
      )
      // Part of a path that is answered with 404. After release('late') any file with late in its
      // path is gone until / or /index.html is requested.
      let gone = ''
      const server = createServer((request, response) => {
        const path = request.url === '/' ? '/index.html' : (request.url ?? '')
        if (request.method === 'GET' && path === '/index.html') gone = ''
        const body = gone && path.includes(gone) ? undefined : files.get(path)
        response.writeHead(body === undefined ? 404 : 200, { 'content-type': types[extname(path)] ?? 'text/plain' })
        // Port 0 lets the system pick a free one, so workers running side by side do not collide.
        response.end(body)
      }).listen(0, '127.0.0.1')
      await once(server, 'listening')
      await use({
        address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
        release: name => {
          gone = name
        },
      })
      // Runs after the worker's last test. Connections kept alive by the browser would otherwise
      // hold up the closing.
      server.closeAllConnections()
      server.close()
    },
    { scope: 'worker' },
  ],
  baseURL: ({ site }, use) => use(site.address),
})
export { expect } from '@playwright/test'
