import { expect, test } from 'vitest'
import { fieldsOf } from '#core/value'
import type { Endpoint } from '@/marlo/api/table'
import { createServer } from '../../server/app'
import { later } from './later'

// The app's API objects are tables, so a test can read them: it walks them all and asks the server for each call that
// the app makes.

const modules = import.meta.glob<object>(
  ['../../app/marlo/api/*/*.ts', '!../../app/marlo/api/tallora/index.ts', '!**/*.test.ts'],
  { eager: true },
)

const sources = import.meta.glob<string>(
  ['../../app/**/*.{ts,vue}', '!../../app/marlo/api/*/*.ts', '!**/*.test.ts', '!../../app/components.d.ts'],
  { eager: true, query: '?raw', import: 'default' },
)
/** The calls that a page, a store or a service makes: 'MemoApi.getMemoList'. */
const made = new Set(Object.values(sources).flatMap(source => source.match(/\b\w+Api(\.\w+)+/g) ?? []))

/** 'MemoApi.getMemoList' and all its fellows; what runs on the device alone has no endpoint. */
function endpointsOf(value: unknown, name: string): [string, Endpoint][] {
  if (typeof value === 'function') return 'endpoint' in value ? [[name, value.endpoint as Endpoint]] : []
  return Object.entries(fieldsOf(value)).flatMap(([key, inner]) => endpointsOf(inner, name ? `${name}.${key}` : key))
}

test('the server answers every call that the app makes', async () => {
  const server = await createServer({ dataDir: ':memory:' })
  const answers = async ({ http, path }: Endpoint) => {
    const url = `/api/${path.replace(/^\//, '').replace(/<[^>]+>/g, '1')}`
    const reply = await server.inject({ method: http, url })
    return reply.json().code !== 404
  }
  const calls = Object.values(modules).flatMap(({ default: _, ...named }: { default?: unknown }) =>
    endpointsOf(named, ''),
  )
  const open = new Set(Object.values(later).flat())
  const missing: string[] = []
  const done: string[] = []
  for (const [name, endpoint] of calls) {
    if (!made.has(name) && !open.has(name)) continue
    const answered = await answers(endpoint)
    if (answered && open.has(name)) done.push(name)
    if (!answered && !open.has(name)) missing.push(`${name}: ${endpoint.http} ${endpoint.path}`)
  }
  await server.close()

  const known = new Set(calls.map(([name]) => name))
  expect.soft(missing, 'the server has no answer to these').toEqual([])
  expect.soft(done, 'the server answers these now: take them off the list in later.ts').toEqual([])
  expect(
    [...open].filter(name => !known.has(name)),
    'the list names calls that no table has',
  ).toEqual([])
})
