// What a feature needs beside its own code, and is easily forgotten: each missing piece is named, with what to write where.
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { declaredKinds } from '#core/kinds'
import { getFeatureIcon, pictureOf } from '@/marlo/config/feature-icon'
import { routes } from '@/marlo/config/routes'

/**
 * The texts are read raw, without running them. Their keys start with `./` and are relative to
 * app/, which the patterns and `fileOf` below count on.
 */
const sources = import.meta.glob<string>(['./**/*.{vue,ts}', '!./**/*.test.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
})

test('each page has its address', () => {
  const known = new Set(routes.map(({ meta }) => meta.route))
  // './pages/notification/index.vue' gives 'pages/notification/index', the form that `meta.route`
  // must have; files outside pages/ give nothing.
  const pages = Object.keys(sources).flatMap(file => /^\.\/(pages\/.*)\.vue$/.exec(file)?.[1] ?? [])
  const left = pages.filter(page => !/\/parts\/|^pages\/dev\//.test(page) && !known.has(page))
  expect(left.map(page => `${page}.vue: give it a title in app/marlo/config/routes.ts, or move it to parts/`)).toEqual(
    [],
  )
})

test('each picture that is named was drawn', () => {
  // Relative to the working directory, so the tests have to be started one level above app/.
  const files = readdirSync('app/public/static/tallo')
  // Finds only names written as a literal in single quotes; one that is put together at run time
  // goes unchecked here.
  const named = Object.values(sources).flatMap(text =>
    [...text.matchAll(/(getFeatureIcon|pictureOf)\('([\w-]+)'\)/g)].map(([, by, name = '']) => ({ by, name })),
  )
  const kinds = [...declaredKinds.values()].map(({ icon: name }) => ({ by: 'getFeatureIcon', name }))
  const isDrawn = ({ by, name }: (typeof kinds)[number] | (typeof named)[number]) => {
    const picture = by === 'pictureOf' ? pictureOf(name) : getFeatureIcon(name)
    return files.includes(picture.split('/').at(-1)!) && (name === 'todo' || picture !== pictureOf('todo'))
  }
  const left = new Set([...named, ...kinds].filter(each => !isDrawn(each)).map(({ name }) => name))
  expect(
    [...left].map(
      name => `"${name}": draw feature-${name}.svg in scripts/pictures, and name it in config/feature-icon.ts`,
    ),
  ).toEqual([])
})

test('each kind that devices keep has its store', () => {
  const fileOf = (kind: string) => `./marlo/store/${kind === 'task' ? 'todo' : kind}.ts`
  // A store file that is absent reads as an empty text, so it is reported just like one without a
  // default export.
  const left = [...declaredKinds.keys()].filter(
    kind => !/^export default | as default /m.test(sources[fileOf(kind)] ?? ''),
  )
  expect(
    left.map(kind => `core/kinds/${kind}.ts: app${fileOf(kind).slice(1)} has to export its store by default`),
  ).toEqual([])
})
