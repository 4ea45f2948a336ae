// Whatever the user writes online counts once: each writing call of the app's tables whose answer gets lost goes out under
// the same id when it is made again, also after a restart, until the server has answered.
import { expect, test, vi } from 'vitest'
import { type Fields, fieldsOf } from '#core/value'
import type { Endpoint } from '@/marlo/api/table'
import { storage } from '@/phone/storage'
import type { Routes } from '../../server/routes'
import { startWorld } from '../offline/device'

const tables = import.meta.glob<object>([
  '../../app/marlo/api/{infra,member,pay,product,promotion,tallora,trade}/*.ts',
  '!**/index.ts',
  '!**/*.test.ts',
])
const routes = import.meta.glob<Routes>(['../../server/modules/*.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
})
const { person, open } = await startWorld()

type Write = ((given: Fields) => Promise<unknown>) & { endpoint: Endpoint }
function writesIn(value: unknown, name = ''): [string, Write][] {
  if (typeof value === 'function') return 'endpoint' in value ? [[name, value as Write]] : []
  return Object.entries(fieldsOf(value)).flatMap(([key, inner]) => writesIn(inner, name ? `${name}.${key}` : key))
}
/** Signing in has a way of its own, and so have files: they are sent anew, and one that nothing names goes by itself. */
const isOther = ({ http, path }: Endpoint) =>
  http === 'GET' || /^\/(member\/auth|infra\/file|tallora\/voice)\//.test(path)
/** Those of the app that was opened last. */
async function writes() {
  const modules = await Promise.all(Object.values(tables).map(load => load()))
  const all = modules
    .flatMap(({ default: _, ...named }: { default?: unknown }) => writesIn(named))
    .filter(([, { endpoint }]) => !isOther(endpoint))
  // some stand in two tables
  return new Map(
    all.map(([name, write]) => [`${write.endpoint.http} ${write.endpoint.path}`, { name, write }]),
  ).values()
}

test('each write whose answer got lost keeps its id until it is answered', async () => {
  const user = await person()
  const session = await user.signIn()
  let isAnswering = false
  const ids: (string | undefined)[] = []
  vi.stubGlobal('fetch', async (url: string, { headers }: RequestInit = {}) => {
    if (!url.includes('/sync/outcomes')) ids.push(new Headers(headers).get('change-id') ?? undefined)
    if (!isAnswering) throw new TypeError('Failed to fetch')
    return Response.json({ code: 0, msg: '', data: null })
  })
  async function makeAll() {
    const made = new Map<string, string | undefined>()
    for (const { name, write } of await writes()) {
      if (write.endpoint.outcome === false) continue
      ids.length = 0
      await write({ content: name })
      made.set(name, ids[0])
    }
    return made
  }

  storage.set('offline_queue_enabled', false) // or what a device keeps for later would go out meanwhile
  const app = await open()
  app.signIn(session)
  const first = await makeAll()
  expect(first.size).toBeGreaterThan(100)
  expect([...first].filter(([, id]) => !id)).toEqual([])
  expect(await makeAll()).toEqual(first)
  await open()
  isAnswering = true
  expect(await makeAll()).toEqual(first)
  const next = await makeAll()
  expect([...next].filter(([name, id]) => id === first.get(name))).toEqual([])
})

test('the server can tell what became of each of them', async () => {
  const known = new Map(Object.values(routes).flatMap(module => [...module]))
  const unknown = [...(await writes())].filter(({ write: { endpoint } }) => {
    const route = known.get(`${endpoint.http} ${endpoint.path.split('?')[0]}`)
    return endpoint.outcome !== false && (route?.open || route?.keepsNoAnswer)
  })
  expect(unknown.map(({ name }) => name)).toEqual([])
})
