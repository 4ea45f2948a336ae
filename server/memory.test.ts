// What requests hold of the memory, all together.
import { request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import type { Session } from '#core/session'
import type { Envelope } from '#core/value'
import { routes } from './routes'
import { callerOf, startServer } from './testing'

const megabyte = 1024 ** 2
let isShut = false
let working = 0
/**
 * Holds a request until a test opens the gate. No request takes itself off `working` again, so a
 * test that compares it sets it to 0 first.
 */
async function shut() {
  working++
  while (isShut) await pause(10)
  return () => true
}
const slow = routes('/tallora/slow', {
  'POST /work': { longest: 4 * megabyte, prepare: shut },
  'POST /tell': { run: () => 'x'.repeat(4 * megabyte) },
})
const together = await import('./modules/sync')
const auth = await import('./modules/auth')
const { app } = await startServer({ modules: [slow, together.default, auth.default] })
await app.listen({ port: 0 })
const { port } = app.server.address() as AddressInfo

let people = 0
/** Somebody who is signed in, and how he sends over the line. */
async function person() {
  const register = callerOf(app, '', `10.0.0.${people}`)
  const account = { mobile: String(13_800_000_000 + people++), password: '1234' }
  const { data } = await register<Session>('POST /member/auth/register', account)
  const headers = { authorization: `Bearer ${data.accessToken}`, 'content-type': 'application/json' }
  const send = async <T>(url: string, body: string) => {
    const reply = await fetch(`http://127.0.0.1:${port}/api${url}`, { method: 'POST', headers, body })
    return (await reply.json()) as Envelope<T>
  }
  return { headers, send }
}
const work = '/tallora/slow/work'
/**
 * 4,089,448 characters with the quotes, just under the 4,194,304 of `longest`; all are ASCII, so
 * the length serves as `content-length` too.
 */
const heavy = `"${' '.repeat(3.9 * megabyte)}"`

test('bodies that never come to their end hold little, whoever sends them, and keep nobody out', async () => {
  const all = await Promise.all(Array.from({ length: 10 }, person))
  let open = 0
  for (const { headers } of all.flatMap(each => Array(8).fill(each) as typeof all)) {
    const options = { port, path: `/api${work}`, method: 'POST', agent: false }
    // Each of the 80 requests announces a whole `heavy` but sends one byte of it.
    const body = request({ ...options, headers: { ...headers, 'content-length': heavy.length } })
    body.on('error', () => open--).write('{')
    open++
    onTestFinished(() => void body.destroy())
  }
  // Twelve such bodies fit into 48 MB, and the last check wants at least six left.
  await expect.poll(() => open * heavy.length).toBeLessThan(48 * megabyte)
  expect(await (await person()).send(work, '')).toMatchObject({ code: 0 })
  expect(open).toBeGreaterThan(5)
})

test('where others’ work fills the memory a request waits for five seconds, and whoever holds nothing comes first', async () => {
  const [ann, ben] = [await person(), await person()]
  isShut = true
  const begun: Promise<Envelope>[] = []
  // The next body goes out only once the one before has reached `shut`, so five are held when the
  // loop ends.
  for (working = 0; working < 5; await expect.poll(() => working).toBe(begun.length)) begun.push(ann.send(work, heavy))
  expect(await ann.send(work, heavy)).toMatchObject({ code: 429, msg: '请稍后再试' })
  // Another of Ann's has just found no room, so the one that brings `working` to 6 is Ben's,
  // though she asked first.
  begun.push(ann.send(work, heavy), ben.send(work, ''))
  await expect.poll(() => working).toBe(6)
  isShut = false
  expect((await Promise.all(begun)).map(({ code }) => code)).toEqual(Array(7).fill(0))
}, 20_000)

test('calls of a parcel whose answers find no room hear it by themselves', async () => {
  const { headers, send } = await person()
  const call = { method: 'POST', url: '/tallora/slow/tell', headers, body: '', makes: '', after: [] }
  // Twenty answers of 4 MB make 80 MB: the first fits, the twentieth doesn't, the tiny one after
  // it does.
  const parcel = [...Array(20).fill(call), { ...call, url: work }]
  const { code, data } = await send<Envelope[]>('/tallora/sync/together', JSON.stringify(parcel))
  expect(code).toBe(0)
  const codes = data.map(each => each.code)
  expect([codes[0], codes.at(-2), codes.at(-1)]).toEqual([0, 429, 0])
})

test('a body of nothing but empty records, which take much more than their text, is not read', async () => {
  const { send } = await person()
  // 1,363,149 records in exactly as many characters as `heavy`, which was let in above: the length
  // alone can't be what refuses them.
  expect(await send(work, `[${'{},'.repeat(1.3 * megabyte)}{}]`)).toMatchObject({ code: 429 })
})

test('between the calls of many parcels others are heard, also where these are refused at once', async () => {
  const { send } = await person()
  let heard = 0
  let isOver = false
  const hear = () => {
    heard++
    if (!isOver) setImmediate(hear)
  }
  hear()
  const parcel = JSON.stringify(Array(100).fill({ method: 'POST', url: work }))
  await Promise.all(Array.from({ length: 20 }, () => send('/tallora/sync/together', parcel)))
  isOver = true
  // The server shares this process, so `hear` gets a turn only when it yields: 20 parcels of 100
  // calls must leave more than one turn for each call on average.
  expect(heard).toBeGreaterThan(2000)
})
