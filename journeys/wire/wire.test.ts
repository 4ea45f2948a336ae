import { expect, test } from 'vitest'
import { fieldsOf } from '#core/value'
import type { Endpoint } from '@/marlo/api/table'
import { createServer } from '../../server/app'
import { later, uncalled } from './later'

// The app's API objects are tables, so a test can read them: it walks them all and asks the server for each call.

const modules = import.meta.glob<object>(
  ['../../app/marlo/api/*/*.ts', '!../../app/marlo/api/tallora/index.ts', '!**/*.test.ts'],
  { eager: true },
)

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
  const unused = new Set(uncalled)
  const missing: string[] = []
  const done: string[] = []
  for (const [name, endpoint] of calls) {
    if (unused.has(name)) continue
    const answered = await answers(endpoint)
    if (answered && open.has(name)) done.push(name)
    if (!answered && !open.has(name)) missing.push(`${name}: ${endpoint.http} ${endpoint.path}`)
  }
  await server.close()

  const known = new Set(calls.map(([name]) => name))
  expect.soft(missing, 'the server has no answer to these').toEqual([])
  expect.soft(done, 'the server answers these now: take them off the list in later.ts').toEqual([])
  expect(
    [...open, ...unused].filter(name => !known.has(name)),
    'the lists name calls that no table has',
  ).toEqual([])
})
