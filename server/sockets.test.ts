// What somebody is told without asking, and who isn't.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { Session } from '#core/session'
import { Db } from './database'
import { flag, text } from './fields'
import { houseId, ownerOf } from './owner'
import { records } from './records'
import { routes } from './routes'
import { everybody } from './sharing'
import { sendMessage } from './sockets'
import { callerOf, startServer } from './testing'

/**
 * A small kind that everybody sees, so that the first test can cause news "of all" without a real
 * feature.
 */
const wares = records(
  'ware',
  { title: text(20), isPublic: flag },
  { backup: false, shared: { with: everybody(), maker: ['title'] } },
)
/**
 * Loads the default export of each module at once, leaving out their tests, so the server runs
 * with the real features beside hail.
 */
const all = import.meta.glob<Map<string, never>>(['./modules/*.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
})
/**
 * Sends first and fails afterwards when the word is empty. That shows whether a message is dropped
 * together with the request that wrote it.
 */
const hail = routes('/hail', {
  'POST ': {
    body: { word: text(20) },
    run({ user, body }) {
      sendMessage(user, 'hail', body)
      if (!body.word) throw new Error('after all not')
    },
  },
})

// setImmediate isn't in the list and stays real, because seconds needs it to let the sockets'
// traffic through. This has to come before startServer, or the server's look each second would run
// on real timers.
vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
const dataDir = mkdtempSync(join(tmpdir(), 'sockets-'))
afterAll(() => rmSync(dataDir, { recursive: true }))
/**
 * The time the server goes by. It moves only where a test or seconds adds to it, so sessions and
 * pauses can be tested without waiting.
 */
let now = Date.parse('2027-01-01T08:00:00Z')
const { app, call } = await startServer({ dataDir, clock: () => now, modules: [...Object.values(all), hail] })
await app.ready()
/** Lets what is on its way arrive; then the server looks, as it does each second. */
async function seconds(count = 1) {
  for (let i = 0; i < count; i++) {
    // Twenty real turns of the event loop let messages and promises settle before time moves on.
    // The clock and the timers then advance by the same 1000 ms, as the server compares times from
    // the one in work started by the other.
    for (let j = 0; j < 20; j++) await new Promise(setImmediate)
    now += 1000
    vi.advanceTimersByTime(1000)
  }
  // What the last look sent still has to reach the windows.
  for (let j = 0; j < 20; j++) await new Promise(setImmediate)
}

let people = 0
async function person() {
  // Counting up gives each person a mobile number of his own within this run.
  const mobile = String(13_700_000_000 + people++)
  const { data } = await call<Session>('POST /member/auth/register', { mobile, password: '1234' })
  // Each call signs in again and so gives the same person another session, as a second device
  // would.
  const signIn = async () => (await call<Session>('POST /member/auth/login', { mobile, password: '1234' })).data
  return { ...data, signIn }
}

/** A window of the app: how it calls the server, and what it hears. */
async function open(token: string, window = '', remoteAddress = '127.0.0.1') {
  // Connects without a real network, and the made-up remoteAddress decides which place the visitor
  // counts for.
  const socket = await app.injectWS('/api/infra/ws', { socket: { remoteAddress } } as object)
  const told: string[] = []
  let counts = {}
  socket.on('message', data => {
    const { type, content } = JSON.parse(String(data))
    const before = counts
    if (type === 'news') counts = JSON.parse(content)
    // News brings the marks of many kinds, so only the names whose mark differs from the last news
    // are noted. A test can then expect "task" and needn't know the number.
    const moved = Object.keys(counts).filter(name => Reflect.get(before, name) !== Reflect.get(counts, name))
    told.push(type === 'news' ? moved.join() : `${type} ${content}`)
  })
  // The server wants this as the first message, and ends a socket that says anything after it.
  socket.send(JSON.stringify({ type: 'sign-in', content: JSON.stringify({ token, window }) }))
  await seconds()
  // The news that greets a new window is thrown away, so that tests see only what comes later.
  told.length = 0
  const ask = callerOf(app, token)
  return {
    socket,
    isOpen: () => socket.readyState === socket.OPEN,
    // splice empties the list as it returns it, so each call gives just what came since the one
    // before.
    told: () => told.splice(0),
    // The window-id header tells the server which window writes, and it must equal the one given
    // at sign-in for the window not to hear of its own writing.
    write: (route: string, body: object) => ask(route, body, { 'window-id': window }),
  }
}
type Window = Awaited<ReturnType<typeof open>>
const hear = async (...windows: Window[]) => {
  await seconds()
  return windows.map(window => window.told())
}

test('a window hears what others write, and the user on his other devices, but not what it wrote itself', async () => {
  const [ann, bob] = [await person(), await person()]
  const [phone, tablet, other] = [
    await open(ann.accessToken, 'phone'),
    await open((await ann.signIn()).accessToken, 'tablet'),
    await open(bob.accessToken, 'other'),
  ] as const
  await phone.write('POST /tallora/task/create', { title: '买菜' })
  expect(await hear(phone, tablet, other)).toEqual([[], ['task'], []])
  await tablet.write('POST /tallora/task/create', { title: '做饭' })
  expect(await hear(phone, tablet, other)).toEqual([['task'], [], []])
  // Nothing was written in between, so nothing may be told twice.
  expect(await hear(phone, tablet, other)).toEqual([[], [], []])

  // what everybody sees is told at once, and then every ten seconds; another process may write it
  const db = new Db(dataDir)
  // Writes through a Db of its own on the same directory, as another process would. The server can
  // learn of it only by looking into the database.
  const supply = () => wares.create(ownerOf(houseId, db, now), { title: '米' })
  supply()
  expect(await hear(phone, other)).toEqual([['ware of all'], ['ware of all']])
  supply()
  // The first news of all starts a rest of ten seconds. These eight and the one in the next hear
  // stay within it, and the second hear reaches the tenth, when the news comes.
  await seconds(8)
  expect(await hear(phone, other)).toEqual([[], []])
  expect(await hear(phone, other)).toEqual([['ware of all'], ['ware of all']])
  db.close()
})

test('what was written between a window’s first call and its socket is told', async () => {
  const ann = await person()
  const ask = callerOf(app, ann.accessToken)
  // The phone's first call, made while it has no socket. The tablet's write that follows is what
  // the phone must still be told of.
  await ask('GET /tallora/task/list', undefined, { 'window-id': 'phone' })
  await ask('POST /tallora/task/create', { title: '买菜' }, { 'window-id': 'tablet' })
  const reply = async () =>
    (await ask('GET /tallora/notification/list?after=0', undefined, { 'window-id': 'phone' })) as object
  // Asked one after the other, as the order counts: the first reply says nothing of the task and
  // the second does.
  const [first, next] = [await reply(), await reply()]
  expect([first, next]).toMatchObject([
    { news: expect.not.objectContaining({ task: expect.anything() }) },
    { news: { task: expect.any(Number) } },
  ])
})

test('a feature’s message reaches all windows of one person, if it came to be written', async () => {
  // The failing request below would otherwise print its error among the test results.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const [ann, bob] = [await person(), await person()]
  // The first two windows share one token, and so one session. Both must be told, because messages
  // go by person.
  const windows = [await open(ann.accessToken), await open(ann.accessToken), await open(bob.accessToken)] as const
  await windows[0].write('POST /hail', { word: '' })
  await windows[0].write('POST /hail', { word: '早' })
  // Only the second word arrives: the request with the empty one threw after sending.
  const message = 'hail {"word":"早"}'
  expect(await hear(...windows)).toEqual([[message], [message], []])
})

test('a socket ends with its session', async () => {
  const ann = await person()
  const [phone, tablet] = [await open(ann.accessToken), await open((await ann.signIn()).accessToken)]
  // Logging out ends only the session of this token. The tablet signed in separately and stays.
  await phone.write('POST /member/auth/logout', {})
  await seconds()
  expect([phone.isOpen(), tablet.isOpen()]).toEqual([false, true])
  // The clock jumps three hours at once while no timer runs, so the server notices only at its
  // next look.
  now += 3 * 3_600_000
  await seconds()
  expect(tablet.isOpen()).toBe(false)
})

test('nobody gets in from a foreign page, without a session, without a word, or too often', async () => {
  const ann = await person()
  // All connections made through at come from this one address, so that they add up to the limit
  // for one place.
  const from = { socket: { remoteAddress: '10.0.0.1' } }
  const at = (headers: object) => app.injectWS('/api/infra/ws', { ...from, headers } as object)
  // The origin's host differs from the host asked for, so the handshake itself fails and no socket
  // opens.
  await expect(at({ host: 'example.com', origin: 'https://elsewhere.com' })).rejects.toThrow('401')
  ;(await at({ host: 'example.com', origin: 'https://example.com' })).terminate()

  expect((await open('nonsense')).isOpen()).toBe(false)
  const talker = await open(ann.accessToken)
  // Signed in or not, a window may speak only once; what the second message says doesn't matter.
  talker.socket.send('{}')
  await seconds()
  expect(talker.isOpen()).toBe(false)

  // One more than the 20 windows a person may have. The talker's socket has ended by now and takes
  // no place among them.
  const own = await Promise.all(Array.from({ length: 21 }, () => open(ann.accessToken)))
  expect(own.filter(({ isOpen }) => isOpen())).toHaveLength(20)
  // One more than the 500 who may come from one place without having said who they are.
  const silent = await Promise.all(Array.from({ length: 501 }, () => at({})))
  await seconds()
  const isOpen = () => silent.filter(({ readyState, OPEN }) => readyState === OPEN).length
  expect(isOpen()).toBe(500)
  // None of them has spoken, and after ten seconds the server's patience with each is over.
  await seconds(10)
  expect(isOpen()).toBe(0)
})
