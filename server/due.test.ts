/*
 * Checks the work that is done minute by minute, first by calling `doDue` directly, then through a
 * whole server whose clock and timers the test moves on. Declared work lies in one map that the
 * tests share, so a test that declares some puts empty work in its place when it is through. Fake
 * timers have to be set before the server starts, or its timers would be real ones.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { User } from '#core/session'
import type { Fields } from '#core/value'
import { Db } from './database'
import { doDue, due } from './due'
import { kinds } from './kinds'
import { ownerOf } from './owner'
import { startPushService } from './push-service'
import { reminders } from './reminders'
import { startServer } from './testing'
import { Turns } from './turns'

test('due work gives way to people, and one piece that fails stops no other', async () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  const done: string[] = []
  const turns = new Turns()
  const piece = (name: string) => () => {
    const end = performance.now() + 5
    // Holds the thread on purpose: a piece is synchronous, so somebody else can get a turn between
    // two pieces but not within one.
    while (performance.now() < end);
    if (name === 'broken') throw new Error(name)
    done.push(name)
  }
  due('first', () => ['a', 'broken', 'b', 'c'].map(piece))
  // Fails before it gives any piece, so the outer `catch` of `doDue` meets it; 'broken' fails
  // within a piece and is caught there. Neither may keep 'third' from running.
  due('second', () => {
    throw new Error('broken')
  })
  due('third', () => [piece('d')])
  // Not awaited yet: the work has to be under way when somebody asks for his turn.
  const work = doDue(turns, ownerOf(0, new Db(':memory:'), 0))
  await turns.take('somebody', () => done.push('somebody'))
  // 'somebody' is in the list himself, so at most one finished piece may stand beside him by now.
  expect(done.length).toBeLessThan(3)
  await work
  expect(done.filter(name => name !== 'somebody')).toEqual(['a', 'b', 'c', 'd'])
  expect(complaint.mock.calls.map(([name]) => name)).toEqual(expect.arrayContaining(['first', 'second']))
  // The same name replaces the work; otherwise it would run and fail again in the minutes of the
  // later tests.
  for (const name of ['first', 'second', 'third']) due(name, () => [])
  complaint.mockRestore()
})

/** A server whose minutes pass when the test says so. */
async function watched(time: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'due-'))
  const service = await startPushService()
  // `setImmediate` has to stay real, since `pass` waits with it; the time of day comes from
  // `clock`.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => {
    vi.useRealTimers()
    service.stop()
    rmSync(dataDir, { recursive: true })
  })
  let now = Date.parse(time)
  const { person } = await startServer({ dataDir, clock: () => now, pushServices: [service.address] })
  return {
    service,
    person,
    log: () => statSync(join(dataDir, 'tallora.db-wal')).size,
    // `putBack` minutes are taken off the clock at one stroke before the others pass one by one.
    async pass(minutes: number, putBack = 0) {
      now -= putBack * 60_000
      for (let i = 0; i < minutes; i++) {
        // The clock goes first, so that what the timer wakes already sees the new minute.
        now += 60_000
        await vi.advanceTimersByTimeAsync(60_000)
        // While a minute's work is going on no timer waits, and the next advance would find
        // nothing to wake.
        while (!vi.getTimerCount()) await new Promise(setImmediate) // it isn't done yet
      }
    },
  }
}

test('where nobody calls, a phone that listens costs next to nothing, and the log stays short', async () => {
  const { service, person, log, pass } = await watched('2027-02-01T02:00:00+08:00')
  const { endpoint, ...keys } = service.subscription
  // The number makes five addresses of one, so that they count as five phones.
  for (let i = 0; i < 5; i++)
    await (await person())('PUT /tallora/notification/listen', { ...keys, endpoint: endpoint + i })
  // What is written at the start and in the first minute isn't to count.
  await pass(1)
  const before = log()
  await pass(60)
  // Five phones for 60 minutes: that leaves 5,000 bytes a minute, or 1,000 for each phone.
  expect(log() - before).toBeLessThan(300_000)
  const content = 'x'.repeat(1_000_000)
  // Twenty minutes bring twenty million characters, twice what the log may measure in the end: it
  // can't simply grow with what is written.
  due('much', ({ db, at }) => [() => void kinds.get('diary')!.create(ownerOf(1, db, at), { content })])
  await pass(20)
  due('much', () => [])
  expect(log()).toBeLessThan(10_000_000)
})

test('nobody’s phone waits for somebody whose reminders took long the last time', async () => {
  const { service, person, pass } = await watched('2027-02-01T02:00:00+08:00')
  const { endpoint, ...keys } = service.subscription
  for (const i of [1, 2])
    await (await person())('PUT /tallora/notification/listen', { ...keys, endpoint: endpoint + i })
  let slow = 0
  const looked: number[] = []
  const clock = performance.now.bind(performance)
  let late = 0
  // Ten seconds pass by adding to the measured time, without waiting. The real function was kept
  // above, or the mock would call itself.
  vi.spyOn(performance, 'now').mockImplementation(() => clock() + late)
  const whatIsDue = reminders.get('TASK')!
  reminders.set('TASK', (user, ...span) => {
    looked.push(user.id)
    if (user.id === slow) late += 10_000
    return whatIsDue(user, ...span)
  })
  onTestFinished(() => {
    vi.restoreAllMocks()
    reminders.set('TASK', whatIsDue)
  })
  await pass(1)
  // The first minute shows in which order the two are looked at; whoever came first is made the
  // slow one.
  const [first = 0, second = 0] = looked
  slow = first
  // In the first of these minutes he is found to be slow, in the second he has to come last.
  await pass(2)
  expect(looked.slice(-2)).toEqual([second, first])
})

test('the clock is put back an hour: what is set in it rings, and what rang doesn’t ring again', async () => {
  const { person, pass } = await watched('2027-02-01T10:00:00+08:00')
  const user = await person()
  const told = async () => (await user<Fields[]>('GET /tallora/notification/unread')).data.map(({ title }) => title)
  const remind = (title: string, time: string) =>
    user('POST /tallora/task/create', { title, reminderTime: `2027-02-01T${time}:00` })
  await told()
  await remind('一', '10:20')
  await pass(50)
  expect(await told()).toEqual(['一'])
  // It is 10:50; 51 minutes back make it 9:59, and the one that passes makes it 10:00. So 10:10
  // lies ahead again, and so does 10:20, which has rung.
  await pass(1, 51)
  await remind('二', '10:10')
  await pass(14)
  expect(await told()).toEqual(['二', '一'])
  // From 10:14 to 10:34, past 10:20 for the second time.
  await pass(20)
  expect(await told()).toEqual(['二', '一'])
})

test('who is away is reminded all the same, but of nothing that is over by the time he looks', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'due-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  let now = Date.parse('2027-02-01T08:00:00+08:00') // a Monday
  const user = await (await startServer({ dataDir, clock: () => now })).person()
  await user('GET /tallora/notification/unread')
  await user('POST /tallora/task/create', { title: '交房租', reminderTime: '2027-02-01T09:00:00' })
  await user('POST /tallora/schedule/create', { courseName: '高数', weekDay: 1, startTime: '09:15:00' })
  const { id } = (await user<User>('GET /member/user/get')).data

  const db = new Db(dataDir)
  onTestFinished(() => db.close())
  // Timers are real here and no minute is waited for: the work is done by hand, through a second
  // connection to the server's folder.
  const made = async () => {
    await doDue(new Turns(), ownerOf(0, db, now))
    return kinds.get('notification')!.find(ownerOf(id as number, db, now))
  }
  // 8:30, when both the task and the lesson lie ahead.
  now += 30 * 60_000
  expect(await made()).toEqual([])
  // 9:10: the task of 9:00 has its notification. The list has to match in length, too, so the
  // lesson of 9:15 may not be in it.
  now += 40 * 60_000
  expect(await made()).toMatchObject([{ type: 'TASK', title: '交房租' }])
})
