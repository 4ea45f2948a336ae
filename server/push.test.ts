// What reaches a phone on which the app is closed.
import { mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Session } from '#core/session'
import { hashPasscode } from '#core/setting'
import { createServer } from './app'
import { Db } from './database'
import { doDue } from './due'
import { houseId, ownerOf } from './owner'
import { isPushService } from './push'
import { startPushService } from './push-service'
import { usual } from './settings'
import { callerOf } from './testing'
import { Turns } from './turns'

/**
 * The offset is that of the home zone in owner.ts, which lookAt falls back on as it names no zone:
 * reminder times written without an offset mean the same moments.
 */
const momentOf = (time: string) => Date.parse(`2027-02-01T${time}+08:00`)

/**
 * One folder, one push service and one clock serve the whole test. The app may be replaced in
 * between, so the helpers read the variables app and now when they are called, not when they are
 * made.
 */
async function start() {
  const dataDir = mkdtempSync(join(tmpdir(), 'push-'))
  const service = await startPushService()
  let now = momentOf('08:00:00')
  const open = () => createServer({ dataDir, clock: () => now, pushServices: [service.address], tries: 1000 })
  let app = await open()
  // This closes whichever app runs last, and does so before its folder is removed.
  onTestFinished(async () => {
    await app.close()
    service.stop()
    rmSync(dataDir, { recursive: true })
  })
  let people = 0
  async function person() {
    const account = { mobile: String(13_800_000_000 + people++), password: '1234' }
    const { data } = await callerOf(app)<Session>('POST /member/auth/register', account)
    // A caller is made anew for each request, so that after a restart the same user, with his old
    // token, speaks to the new app.
    const user: ReturnType<typeof callerOf> = (...call) => callerOf(app, data.accessToken)(...call)
    return {
      user,
      // Everybody passes the same subscription, as if they all used one phone: whoever listens
      // last takes it over from the one before.
      listen: () => user('PUT /tallora/notification/listen', service.subscription),
      remind: (title: string, time: string) =>
        user('POST /tallora/task/create', { title, reminderTime: `2027-02-01T${time}` }),
    }
  }
  // The clock moves only while no app is open, so the old one never sees the new time and the new
  // one starts with it.
  async function restartAt(time: string) {
    await app.close()
    now = momentOf(time)
    app = await open()
  }
  /** Looks, as the server does by itself; answers in how many seconds it would again. */
  async function lookAt(time: string) {
    now = momentOf(time)
    // The spy lets the requests through and keeps their promises, so that the sending can be
    // waited for. One that fails must not end the look, hence allSettled.
    const fetched = vi.spyOn(globalThis, 'fetch')
    const db = new Db(dataDir)
    const next = await doDue(new Turns(), ownerOf(houseId, db, now))
    await Promise.allSettled(fetched.mock.results.map(({ value }) => value))
    // Whatever waits on those answers runs before this goes on, and so before the database is
    // closed beneath it. Tests that fake setTimeout leave setImmediate real.
    await new Promise(setImmediate) // what became of it is noted
    db.close()
    return (next - now) / 1000
  }
  // Taking the messages out means that each check sees only what came since the last one.
  const arrived = () => service.messages.splice(0).map(({ title }) => title)
  return { dataDir, service, person, restartAt, lookAt, arrived }
}

// Timers are real here and nobody calls lookAt: the server must find by itself what is due, even
// 20 seconds late. Messages are not taken out, so a total of two after three restarts shows that
// the first wasn't repeated.
test('a task’s reminder arrives once, with the app closed and the server restarted', async () => {
  const { service, person, restartAt } = await start()
  const { user, listen, remind } = await person()
  await listen()
  const { data: id } = await remind('交房租', '09:00:00')
  await restartAt('09:00:20')
  await vi.waitFor(() => expect(service.messages).toHaveLength(1), 5000)
  await restartAt('09:01:20')
  await remind('买菜', '09:02:00')
  await restartAt('09:02:00')
  await vi.waitFor(() => expect(service.messages).toHaveLength(2), 5000)
  const about = { id: expect.any(Number), type: 'TASK', relatedId: String(id) }
  expect(service.messages).toMatchObject([{ title: '交房租', about }, { title: '买菜' }])
  expect((await user('GET /tallora/notification/list?after=0')) as object).toMatchObject({ isListening: true })
})

test('it comes to the second, and says no more than the user allows', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] }) // the server doesn't look by itself
  onTestFinished(() => void vi.useRealTimers())
  const { person, lookAt, restartAt, arrived } = await start()
  const { user, listen, remind } = await person()
  await listen()
  const set = (reminderConfig: object, more = {}) =>
    user('PUT /tallora/setting/update', { reminderConfig: JSON.stringify(reminderConfig), ...more })
  const privacyConfig = JSON.stringify({ enabled: true, passcodeHash: hashPasscode('2580') })

  await remind('一', '08:10:00')
  // From 08:09:15 it is 45 seconds to the reminder. Once that is sent and nothing else is near,
  // the next look is a minute away.
  expect(await lookAt('08:09:15')).toBe(45)
  expect(await lookAt('08:10:00')).toBe(60)
  expect(arrived()).toEqual(['一'])
  // the app starts in that very minute, and leaves it to the server
  await remind('二', '08:15:00')
  await lookAt('08:14:50')
  await restartAt('08:15:01')
  await user('GET /tallora/notification/list?after=0')
  await listen()
  await lookAt('08:15:10')
  expect(arrived()).toEqual(['二'])

  // Each case holds the reminder settings, other settings and the titles expected. The reminder
  // settings are replaced as a whole, the others stay from case to case: that is why notifyEnabled
  // and privacyMode are set back explicitly, and why the order matters.
  const cases: [object, object, string[]][] = [
    [{ showDetail: false }, {}, ['任务提醒']],
    [{ dndEnabled: true }, {}, []],
    [{}, { notifyEnabled: false }, []],
    [{}, { notifyEnabled: true, privacyMode: true, privacyConfig }, ['任务提醒']],
    [{}, { privacyMode: false }, ['打电话']],
  ]
  for (const [i, [config, more, told]] of cases.entries()) {
    await set(config, more)
    // The title is the same in every case, so a general one in its place shows that the details
    // were held back. Case 0 is due at 08:20:00 and looked at 30 seconds later, case 4 at
    // 08:24:00.
    await remind('打电话', `08:2${i}:00`)
    await lookAt(`08:2${i}:30`)
    expect(arrived()).toEqual(told)
  }
})

test('the end of a focus session rings in a locked phone, unless the app was open and has told it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { person, lookAt, arrived } = await start()
  const { user, listen } = await person()
  await listen()
  for (const mode of ['pomodoro', 'shortBreak']) {
    const { data: id } = await user('POST /tallora/focus-session/create', { mode, plannedDuration: 10 })
    await user(`PUT /tallora/focus-session/start?id=${id}`)
    if (mode === 'pomodoro') {
      // Ten minutes from 08:00:00 end at 08:10:00, but the message is due three seconds later,
      // which leaves an open app time to tell it first: 33 seconds from 08:09:30.
      expect(await lookAt('08:09:30')).toBe(33)
      await lookAt('08:10:03')
      expect(arrived()).toEqual(['专注完成'])
    } else {
      await lookAt('08:20:00')
      await user(`PUT /tallora/focus-session/complete?id=${id}`)
      await lookAt('08:20:04')
      expect(arrived()).toEqual([])
    }
  }
})

test('what couldn’t be sent is sent later; who has signed out, or given the phone away, is told nothing', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { service, person, lookAt, arrived } = await start()
  const [ann, bob] = [await person(), await person()]
  const isListening = async ({ user }: typeof ann) =>
    (await user('GET /tallora/notification/list?after=0')) as object & { isListening?: boolean }
  await ann.listen()
  await ann.remind('一', '08:10:00')
  // A 503 is a passing failure: the reminder is kept and goes out with the next look that
  // succeeds. Until then the user doesn't count as listening, so that his app can tell him itself.
  service.status = 503
  await lookAt('08:10:00')
  expect(await isListening(ann)).toMatchObject({ isListening: false })
  service.status = 201
  await lookAt('08:11:00')
  expect(arrived()).toEqual(['一'])
  expect(await isListening(ann)).toMatchObject({ isListening: true })

  await bob.listen()
  // Both reminders fall due at the same second, but the phone is now Bob's: only his may arrive,
  // though Ann never signed out.
  for (const { remind } of [ann, bob]) await remind(remind === ann.remind ? '安' : '波', '08:20:00')
  await lookAt('08:20:00')
  expect(arrived()).toEqual(['波'])

  await bob.remind('二', '08:30:00')
  await bob.user('POST /member/auth/logout', {})
  await ann.listen()
  await ann.remind('三', '08:30:00')
  // Unlike 503, a 410 says that the subscription is gone for good. It is given up, so nothing is
  // sent a minute later although the service would accept it again.
  service.status = 410
  await lookAt('08:30:00')
  service.status = 201
  await lookAt('08:31:00')
  expect(arrived()).toEqual([])
  expect(await isListening(ann)).toMatchObject({ isListening: false })
})

test('while the key to what is encrypted is missing, all else reminds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { dataDir, person, lookAt, arrived } = await start()
  const { user, listen, remind } = await person()
  const [key, lost] = [join(dataDir, 'records.key'), join(dataDir, 'lost')]
  await listen()
  // This gives the user something that can't be read without the key, so the looks below have to
  // get past it.
  await user('POST /tallora/period/create', { startDate: '2027-01-05', cycle: 28 })
  for (const [i, title] of ['一', '二', '三'].entries()) await remind(title, `08:${i + 1}0:00`)
  await lookAt('08:10:00')
  // The key is moved, not deleted, as it has to come back. Each lookAt opens the database anew,
  // here without it.
  renameSync(key, lost)
  await lookAt('08:20:00')
  expect(arrived()).toEqual(['一', '二'])
  renameSync(lost, key)
  await lookAt('08:30:00')
  expect(arrived()).toEqual(['三'])
  const { data } = await user<object[]>('GET /tallora/notification/unread')
  // The list begins with the newest, and holds the one that came while the key was away.
  expect(data).toMatchObject([{ title: '三' }, { title: '二' }, { title: '一' }])
})

test.each([
  ['https://fcm.googleapis.com/fcm/send/abc', true],
  ['https://web.push.apple.com/abc', true],
  ['http://fcm.googleapis.com/fcm/send/abc', false],
  ['https://fcm.googleapis.com:8443/abc', false],
  ['https://fcm.googleapis.com@192.168.1.1/abc', false],
  ['https://push.apple.com.example.com/abc', false],
  ['https://192.168.1.1/.push.apple.com', false],
  ['file:///etc/passwd', false],
  ['nonsense', false],
])('messages go to the browsers’ makers alone: %s %s', (endpoint, isAllowed) =>
  expect(isPushService(endpoint, usual.pushServices)).toBe(isAllowed),
)
