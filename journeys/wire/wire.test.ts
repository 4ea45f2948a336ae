import { expect, test } from 'vitest'
import { fieldsOf } from '#core/value'
import type { Endpoint } from '@/marlo/api/table'
import { createServer } from '../../server/app'

// The app's API objects are tables, so a test can read them: it asks the server for each call that pages and stores
// make.

const modules = import.meta.glob<object>(
  ['../../app/marlo/api/*/*.ts', '!../../app/marlo/api/tallora/index.ts', '!**/*.test.ts'],
  { eager: true },
)

const sources = import.meta.glob<string>(
  [
    '../../app/**/*.{ts,vue}',
    '!../../app/marlo/{api/*,platform}/**', // the second asks for services that a phone may not have
    '!**/*.test.ts',
  ],
  { eager: true, query: '?raw', import: 'default' },
)
const inRooms = (rooms: RegExp) => Object.entries(sources).flatMap(([path, source]) => (rooms.test(path) ? source : []))
const pages = inRooms(/\/pages\//)
/** A store that no page uses yet asks for nothing, unless its kind is synced. */
const stores = inRooms(/\/(store|service)\//).filter(source => {
  const store = source.match(/\buse\w+Store(?= = defineStore)/)?.[0]
  return !store || source.includes('offlineRecords') || pages.some(page => page.includes(store))
})
/** The tables that pages and stores use; whatever the app asks of these, the server answers. */
const used = new Set([...pages, ...stores].flatMap(source => source.match(/\b\w+Api\b/g) ?? []))
/** 'MemoApi.getMemoList'; of a table that is handed over as it is, `calls: MemoApi`, all. */
const made = new Set(inRooms(/./).flatMap(source => source.match(/\b\w+Api(\.\w+)+|(?<=calls: )\w+Api/g) ?? []))
/** A caller may hold a whole group of a table: 'CustomizationApi.automationRule'. */
const isMade = (name: string) => {
  const [table = '', group] = name.split('.')
  return used.has(table) && [name, `${table}.${group}`, table].some(part => made.has(part))
}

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
  const missing: string[] = []
  for (const [name, endpoint] of calls.filter(([name]) => isMade(name)))
    if (!(await answers(endpoint))) missing.push(`${name}: ${endpoint.http} ${endpoint.path}`)
  await server.close()
  expect(missing, 'the server has no answer to these').toEqual([])
})
