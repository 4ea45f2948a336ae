// Each page can be come to by tapping. From the tabs on it follows what their sources import and draw, and which
// addresses are named there.
import { posix } from 'node:path'
import { expect, test } from 'vitest'
import { routes, tabs } from '@/marlo/config/routes'

const sources = import.meta.glob<string>(
  ['./**/*.{vue,ts}', '!./**/*.test.ts', '!./marlo/config/{routes,manifest}.ts'],
  {
    eager: true,
    query: '?raw',
    import: 'default',
  },
)
const files = Object.keys(sources)
const pageFile = (route: string) => `./${route}.vue`

/** For those who build the app, for old links, and for what has gone wrong. */
const apart = /^pages\/(debug|test|sync)\/|\/(visualization|test-base-chart)\/|^pages\/(index\/login|public\/error)$/

function* leadsTo(file: string) {
  const text = (sources[file] ?? '').replace(/^\s*(\/\/|\/?\*).*$/gm, '')
  for (const [, name = ''] of text.matchAll(/(?:from|import)\s*\(?'([^']+)'/g)) {
    const path = name.startsWith('@/') ? name.replace('@', '.') : `./${posix.join(posix.dirname(file), name)}`
    yield* [path, `${path}.ts`, `${path}/index.ts`]
  }
  for (const [, tag] of text.matchAll(/<([a-z]+-[a-z-]+)/g))
    yield* [`./marlo/components/${tag}/${tag}.vue`, `./marlo/ui/${tag}/${tag}.vue`]
  // tiles, cards and menus are found by the name of their folder
  for (const [folder] of text.matchAll(/\/parts\/[a-z-]+\/(?=\*)/g)) yield* files.filter(file => file.includes(folder))
  for (const [, address = ''] of text.matchAll(/['"`]\/(pages\/[\w/-]+(?:\$\{)?)/g))
    yield* address.endsWith('${')
      ? files.filter(file => new RegExp(`^./${address.slice(0, -2)}[\\w-]+\\.vue$`).test(file))
      : [pageFile(address)]
}

test('every page is opened by another one', () => {
  const reached = new Set(['./App.vue', './main.ts', ...tabs.map(({ pagePath }) => pageFile(pagePath))])
  for (const file of reached) for (const next of leadsTo(file)) if (next in sources) reached.add(next)
  const left = routes.map(({ meta }) => meta.route).filter(route => pageFile(route) in sources && !apart.test(route))
  expect(left.filter(route => !reached.has(pageFile(route)))).toEqual([])
})
