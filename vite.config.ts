import { createHash } from 'node:crypto'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import process from 'node:process'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import zlib from 'node:zlib'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import Components from 'unplugin-vue-components/vite'
import type { Plugin } from 'vite'
import { defineConfig, minifySync } from 'vite'
import { database } from './app/phone/database.ts'
import { zoneName } from './app/phone/device.ts'
import { listKeys, outboxKeys } from './core/storage-keys.ts'

const brotli = promisify(zlib.brotliCompress)
const gzip = promisify(zlib.gzip)
const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const dist = process.env.DIST ?? 'dist'

/** Writes .br and .gz beside each file worth compressing; the server hands them out as they are. */
const precompress: Plugin = {
  name: 'precompress',
  apply: (_config, { isSsrBuild }) => !isSsrBuild,
  async writeBundle({ dir }, bundle) {
    await Promise.all(
      Object.values(bundle).map(async file => {
        const body = Buffer.from(file.type === 'chunk' ? file.code : file.source)
        if (body.length < 1000 || /\.(png|jpe?g|webp|woff2)$/.test(file.fileName)) return
        const path = join(dir!, file.fileName)
        await Promise.all([
          brotli(body).then(data => writeFile(`${path}.br`, data)),
          gzip(body).then(data => writeFile(`${path}.gz`, data)),
        ])
      }),
    )
  },
}

/** Vant carries its icon font inside the style sheet, where it holds up the first paint: make it a file of its own. */
const iconFont: Plugin = {
  name: 'icon-font',
  apply: 'build',
  enforce: 'pre',
  transform(code, id) {
    if (!id.split('?')[0]!.endsWith('vant/es/icon/index.css')) return
    const start = code.indexOf('url(data:font/woff2')
    const data = code.indexOf('base64,', start) + 7
    const last = 'format("woff")'
    const font = this.emitFile({
      type: 'asset',
      name: 'icons.woff2',
      source: Buffer.from(code.slice(data, code.indexOf(')', data)), 'base64'),
    })
    return `${code.slice(0, start)}url(__VITE_ASSET__${font}__) format("woff2")${code.slice(code.indexOf(last) + last.length)}`
  },
}

/**
 * Vant keeps its controls' colours and sizes in variables at the root of the document, where each control brings its own. All
 * come with the first styles: one that came later, with a page, would have every element styled anew. A page with colours
 * of its own needs them there once more.
 */
const controlVariables: Plugin = {
  name: 'control-variables',
  enforce: 'pre',
  async transform(code, id) {
    const variables = /:root,:host\{([^}]*)\}/g
    const isBuild = this.environment.mode === 'build'
    if (/\/vant\/.*\.css/.test(id)) return code.replace(variables, isBuild ? '' : ':root, .themed { $1 }')
    if (!isBuild || !id.endsWith('/style/theme.css')) return
    const vant = at('node_modules/vant/es')
    const sources = (await readdir(at('app'), { recursive: true })).filter(name => name.endsWith('.vue'))
    const pages = await Promise.all(sources.map(name => readFile(at(`app/${name}`), 'utf8')))
    const controls = new Set(pages.join('').match(/(?<=<van-)[\w-]+/g))
    const lists = await Promise.all([...controls].map(name => readFile(`${vant}/${name}/style/index.mjs`, 'utf8')))
    const parts = new Set([...controls, ...(lists.join('').match(/[\w-]+(?=\/index\.css)/g) ?? [])])
    const styles = ['style/base.css', ...[...parts].sort().map(name => `${name}/index.css`)]
    const texts = await Promise.all(styles.map(name => readFile(`${vant}/${name}`, 'utf8').catch(() => '')))
    const values = [...texts.join('').matchAll(variables)].map(([, values]) => values)
    return `:root, .themed { ${values.join(';')} }\n${code}`
  },
}

/**
 * Whoever is signed in starts on the first tab. The start page's first script has it on its way before the app's own
 * scripts have come, and asks the server whether the session holds. It asks the device for what waits and for the tasks
 * that the tab begins with; where it holds none, the server (`app/phone/early.ts`).
 */
const firstTab: Plugin = {
  name: 'first-tab',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const files = Object.keys(bundle).filter(name => /^assets\/firsttab-[\w-]+\.(js|css)$/.test(name))
      const { code } = minifySync(
        'first.js',
        `if (localStorage.token) {
          for (const file of ${JSON.stringify(files)}) {
            const isScript = file.endsWith('js')
            const link = { rel: isScript ? 'modulepreload' : 'preload', as: isScript ? '' : 'style', crossOrigin: '' }
            document.head.append(Object.assign(document.createElement('link'), link, { href: '/' + file }))
          }
          const [token, user] = ['token', 'user-id'].map(key => JSON.parse(localStorage[key] ?? null))
          const table = (${database})('tallora-kept', 'texts')
          const [waiting, tasks] = [(${outboxKeys})(user), (${listKeys})(user, 'tallora-todo-cache')]
          const answers = new Map([[waiting.join(), table.read(...waiting)]])
          const ask = url => {
            const headers = { authorization: 'Bearer ' + token, 'time-zone': (${zoneName})() }
            return fetch(url, { headers, signal: AbortSignal.timeout(10_000) }).catch(() => {})
          }
          const replies = { '/api/member/user/get': ask('/api/member/user/get') }
          const begin = async () => {
            const head = await table.get(tasks[0])
            if (head) {
              const { beginning } = JSON.parse(head)
              if (!beginning) answers.set(tasks.join(), table.read(...tasks)) // a short list is read as a whole
              return beginning
            }
            if (/^(#\\/pages\\/index\\/(index|schedule))?$/.test(location.hash))
              return (await (await ask('/api/tallora/task/first')).json()).data
          }
          const beginning = begin().catch(() => {})
          globalThis.early = { table, answers, token, replies, beginning }
        }`,
      )
      // a script that follows a style sheet would wait for it, and an import map that follows a preload be refused
      return html.replace('<link rel="stylesheet"', tag => `<script>${code}</script>\n    ${tag}`)
    },
  },
}

/** The first load stays small, however many features there are: each adds its pages' names to it, and no more. */
const mostKilobytes = 440
const boundFirstLoad: Plugin = {
  name: 'bound-first-load',
  apply: (_config, { isSsrBuild }) => !isSsrBuild,
  generateBundle(_options, bundle) {
    const isFirst = (name: string, isEntry: boolean) => isEntry || name === 'firsttab'
    const scripts = Object.values(bundle).flatMap(file =>
      file.type === 'chunk' && isFirst(file.name, file.isEntry) ? file.code : [],
    )
    const size = Math.round(scripts.join('').length / 1000)
    if (scripts.length !== 2) this.error(`The first load comes in ${scripts.length} scripts, not in two`)
    if (size > mostKilobytes)
      this.error(`The first load has ${size} KB of script, ${mostKilobytes} at most: what is new in it?`)
  },
}

/** The features whose pages stand on a module, directly or through others; and what stands on the charts' library. */
const users = new Map<string, Set<string>>()
const drawing = new Set<string>()
const isShared = (id: string) => (users.get(id)?.size ?? 0) > 1
const learnUsers: Plugin = {
  name: 'learn-users',
  apply: 'build',
  buildEnd() {
    users.clear()
    drawing.clear()
    const note = (id: string, feature: string) => {
      const known = users.get(id) ?? new Set()
      if (known.has(feature)) return
      users.set(id, known.add(feature))
      this.getModuleInfo(id)?.importedIds.forEach(each => note(each, feature))
    }
    const noteDrawing = (id: string) => {
      if (drawing.has(id)) return
      drawing.add(id)
      this.getModuleInfo(id)?.importers.forEach(noteDrawing)
    }
    for (const id of this.getModuleIds()) {
      const [, feature] = id.match(/\/app\/pages\/((?:tallora\/)?[\w-]+)\//) ?? []
      if (feature) note(id, feature.replace('/', '-'))
      if (id.includes('/node_modules/chart.js/')) noteDrawing(id)
    }
  },
}

/** The service worker, with the list of all files that the app needs to open without a network. */
const worker: Plugin = {
  name: 'worker',
  apply: (_config, { isSsrBuild }) => !isSsrBuild,
  async writeBundle({ dir }, bundle) {
    const root = at('app/public')
    const pictures = (await readdir(root, { recursive: true, withFileTypes: true }))
      .filter(file => file.isFile())
      .map(file => join(file.parentPath, file.name))
    const built = Object.keys(bundle).filter(name => name !== 'index.html' && !name.endsWith('.map'))
    const files = ['/', ...built.map(name => `/${name}`), ...pictures.map(path => path.slice(root.length))]
    const hash = createHash('sha256').update(files.join())
    for (const path of [join(dir!, 'index.html'), ...pictures]) hash.update(await readFile(path))
    const parts = ['worker.js', 'worker-notices.js'].map(name => readFile(at(`app/phone/${name}`), 'utf8'))
    const filled = (await Promise.all(parts))
      .join('\n')
      .replace('__VERSION__', hash.digest('hex').slice(0, 12))
      .replace('__FILES__', JSON.stringify(files).replaceAll('\\\\', '/'))
    await writeFile(join(dir!, 'sw.js'), filled)
  },
}

/** `npm run dev`: one process, one port; the API is loaded afresh when the server's code changes. */
const api: Plugin = {
  name: 'api',
  apply: 'serve',
  configureServer(vite) {
    type Server = typeof import('./server/app')
    let loaded: Server | undefined
    let app: Awaited<ReturnType<Server['createServer']>> | undefined
    let queue: Promise<unknown> = Promise.resolve()
    const latest = async () => {
      const module = (await vite.ssrLoadModule('/server/app.ts')) as Server
      if (module === loaded) return
      await app?.close()
      app = await module.createServer({ dataDir: process.env.DATA_DIR ?? 'data' })
      await app.ready()
      loaded = module
    }
    const ready = () => (queue = queue.catch(() => {}).then(latest))
    // its modules find one another by lists that each joins once: when one has changed, all begin anew
    vite.watcher.on('change', path => {
      if (!path.startsWith(at('app'))) vite.environments.ssr.moduleGraph.invalidateAll()
    })
    vite.middlewares.use((request, response, next) => {
      if (!request.url?.startsWith('/api/')) return next()
      ready().then(() => app!.routing(request, response), next)
    })
    vite.httpServer?.on('upgrade', (request, socket, head) => {
      if (!request.url?.startsWith('/api/')) return
      ready().then(
        () => app!.server.emit('upgrade', request, socket, head),
        () => socket.destroy(),
      )
    })
  },
}

export default defineConfig(({ isSsrBuild }) => ({
  publicDir: isSsrBuild ? false : 'app/public',
  cacheDir: process.env.DIST ? `${dist}/.vite` : 'node_modules/.vite',
  plugins: [
    vue(),
    Components({
      dirs: ['app/marlo/components', 'app/marlo/ui'],
      dts: 'app/components.d.ts',
      resolvers: [VantResolver()],
    }),
    iconFont,
    controlVariables,
    firstTab,
    boundFirstLoad,
    learnUsers,
    precompress,
    worker,
    api,
  ],
  resolve: { alias: { '@': at('app') } },
  server: { watch: { ignored: ['**/out/**', '**/data/**', '**/dist/**'] } },
  build: isSsrBuild
    ? {
        outDir: `${dist}/server`,
        target: 'node20',
        // the server, and the shop's command beside it
        rolldownOptions: { input: ['server/main.ts', 'server/shop.ts'] },
      }
    : {
        outDir: `${dist}/app`,
        // names apart from contents: who changes one word renames one file
        chunkImportMap: true,
        rolldownOptions: {
          // stores are found by their kind's name, whoever else imports them
          checks: { ineffectiveDynamicImport: false, bundlerTimings: false },
          output: {
            codeSplitting: {
              groups: [
                // one chunk for all that the first page needs, whichever other pages share it
                { name: 'start', tags: ['$initial'] },
                // one for the first tab with all that stands behind it, what waits on the device included
                { name: 'firsttab', test: /pages\/index\/schedule\.vue|marlo\/(startup|platform)\// },
                // one for the sheet in which a task is written: nobody needs it before the rows stand
                { name: 'taskform', test: /parts\/schedule\/task-form\.vue/ },
                // one for the other tabs, with the cards that features have there, and for the page of all tasks
                {
                  name: 'tabs',
                  test: /pages\/index\/((apps|planning|profile|todo)\.vue|parts\/todo\/)|parts\/apps-tab\//,
                },
                // one for what several features use, its charts apart, and one for what each has alone
                { name: 'shared', test: id => isShared(id) && !drawing.has(id) },
                { name: 'charts', test: isShared },
                { name: id => [...(users.get(id) ?? [])][0] ?? null },
              ],
            },
          },
        },
      },
}))
