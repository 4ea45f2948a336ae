// What one user may do to the others, and to what the server keeps: little.
import { closeSync, cpSync, mkdtempSync, openSync, readdirSync, rmSync, writeSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import type { Session, User } from '#core/session'
import { createServer } from './app'
import { Db, sql } from './database'
import { doDue } from './due'
import { kinds } from './kinds'
import { ownerOf } from './owner'
import { refuse } from './refusal'
import { isKept } from './restorer'
import { callerOf, startServer } from './testing'
import { processorTime, Turns } from './turns'
import { everyCall, fillRoom, fillWith, repeat } from './worst'

/**
 * Shared by the whole file; tests that fill or damage a database take a folder of their own inside
 * it.
 */
const dataDir = mkdtempSync(join(tmpdir(), 'attacks-'))
afterAll(() => rmSync(dataDir, { recursive: true }))
/**
 * The clock of the shared server. The sign-out test moves it on by three hours, and it stays so
 * for the tests that follow.
 */
let now = Date.parse('2027-01-01T01:00:00Z')
/**
 * A tenth of a megabyte for records and as much for files, so that a few writes fill a room.
 */
const { app, call, person } = await startServer({ dataDir, clock: () => now, recordRoom: 0.1, fileRoom: 0.1 })
/**
 * Some tests need a real connection, to leave a body half sent or to break off; the others call
 * the app through its helpers.
 */
const address = await app.listen({ port: 0 })

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

test('whoever had the least goes first, and others are heard between two pieces', async () => {
  const turns = new Turns()
  const done: string[] = []
  const work = (who: string, ms: number) =>
    turns.take(who, () => {
      // Waits without letting go of the thread, as real work would; a timer would let others in
      // and prove nothing.
      const end = performance.now() + ms
      while (performance.now() < end);
      done.push(who)
    })
  const heavy = Array.from({ length: 5 }, () => work('heavy', 10))
  // Lets the first heavy piece begin before anybody else asks. Of the six entries 'light' must
  // then be among the first four, so at least one heavy piece still comes after it.
  await pause(1)
  await work('light', 0)
  await Promise.all(heavy)
  expect(done.indexOf('light')).toBeLessThan(4)
  // A piece that fails tells its own caller and doesn't block the queue: the next one for the same
  // person is done.
  await expect(turns.take('x', () => Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect(await turns.take('x', () => 5)).toBe(5)
})

test('whoever holds others up for long does so seldom; all else that he wants is done meanwhile', async () => {
  const turns = new Turns()
  const done: string[] = []
  const work = (who: string, ms: number, call: string) =>
    turns.take(
      who,
      () => {
        // Measured in processor time, in microseconds: 150 ms are 150,000. Time in which the
        // machine does something else doesn't count.
        const start = process.cpuUsage()
        while (process.cpuUsage(start).user < ms * 1000);
        done.push(`${who} ${call}`)
      },
      call,
    )
  // Two costly pieces give this person's 'long' a bad name before the third is asked for.
  for (const _ of [1, 2]) await work('heavy', 150, 'long')
  // Not awaited, because it isn't expected to come within the test: the list below has four
  // entries and this would be the fifth. His 'short' and the 'long' of another are done meanwhile,
  // so neither the person nor the call alone is held back.
  void work('heavy', 0, 'long')
  await work('heavy', 0, 'short')
  await work('light', 0, 'long')
  await pause(500)
  expect(done).toEqual(['heavy long', 'heavy long', 'heavy short', 'light long'])
})

/** Answers what was done at once at most since it was last asked: records read, writes, milliseconds of the processor. */
function watchTurns() {
  // `done` counts the piece under way, `longest` keeps the highest of each number since it was
  // last asked. The three may stem from different pieces.
  let done = { read: 0, wrote: 0, ms: 0 }
  let longest = { ...done }
  onTestFinished(() => void vi.restoreAllMocks())
  // Taken before the spies replace them; each spy calls the real method through these, or it would
  // call itself without end.
  const { all, run, onlyReading } = Db.prototype
  /** A server has threads for that. */
  let isInThread = false
  vi.spyOn(Db.prototype, 'onlyReading').mockImplementation(function (this: Db, work) {
    isInThread = true
    try {
      return onlyReading.call(this, work) as never
    } finally {
      // Also after an error, or no later query would be timed.
      isInThread = false
    }
  })
  vi.spyOn(Db.prototype, 'all').mockImplementation(function (this: Db, query) {
    const start = processorTime()
    const rows = all.call(this, query)
    // some of it is read between two turns
    if (!isInThread) longest.ms = Math.max(longest.ms, processorTime() - start)
    // The first row decides for all: rows with one or two columns count as nothing, an empty
    // answer as 0.
    if (Object.keys(rows[0] ?? {}).length > 2) done.read += rows.length // not ids alone
    return rows as never[]
  })
  vi.spyOn(Db.prototype, 'run').mockImplementation(function (this: Db, query) {
    // Counts statements, not rows: one that changes a thousand records is one write.
    done.wrote++
    return run.call(this, query)
  })
  const { take } = Turns.prototype
  // Wraps the work, not the waiting, so time in the queue isn't measured. The name of the call, a
  // third argument, isn't passed on.
  vi.spyOn(Turns.prototype, 'take').mockImplementation(function (this: Turns, who, work) {
    const measured = () => {
      // Begins anew with each piece: a call that reads 3000 records in three equal pieces counts
      // as 1000.
      done = { read: 0, wrote: 0, ms: 0 }
      const start = processorTime()
      try {
        return work()
      } finally {
        // Runs as soon as the work returns. Of work that gives a promise, only what is done before
        // its first pause is measured.
        const { read, wrote, ms } = longest
        const [reads, writes] = [Math.max(read, done.read), Math.max(wrote, done.wrote)]
        longest = { read: reads, wrote: writes, ms: Math.max(ms, processorTime() - start) }
      }
    }
    return take.call(this, who, measured) as Promise<never>
  })
  // Asking also resets, so whoever wants the numbers of one call must ask once before it or have
  // asked after the last.
  return () => {
    const last = longest
    longest = { read: 0, wrote: 0, ms: 0 }
    vi.clearAllMocks() // they would keep all that was read
    return last
  }
}

test('whatever somebody has, and whatever he asks for, nobody waits for more than some thousand records', async () => {
  // A room of 1000 MB, so that the limits of each kind stop the user and not the size of his
  // records.
  const folder = join(dataDir, 'worst')
  const user = await (await startServer({ dataDir: folder, recordRoom: 1000 })).person()
  const { id } = (await user<User>('GET /member/user/get')).data
  // A second connection to the server's own file: filling it through calls would take far longer
  // and meet their limits.
  const db = new Db(folder)
  onTestFinished(() => db.close())
  const owner = ownerOf(Number(id), db, Date.now())
  db.transaction(() => fillRoom(owner, 4000, 20))
  // Shows that the filling worked: this kind is at its limit, so the calls below meet the worst
  // case.
  const { msg } = await user('POST /tallora/period/create', { startDate: '2027-01-01' })
  expect(msg).toBe('这类记录最多 1000 条，请先删除一些')

  // Watched only from here on, or the filling would count as the longest piece.
  const done = watchTurns()
  const tooLong: object[] = []
  for (const { name, route, payload } of everyCall(owner)) {
    const isTooLong = async () => {
      const { code } = await user(route, payload)
      const { read, wrote, ms } = done()
      // Gives false where all is well, otherwise the numbers, so that a failure shows which call
      // it was and what it did.
      return (code === 500 || read > 3500 || wrote > 3500 || ms > 100) && { name, code, read, wrote, ms }
    }
    const found = await isTooLong()
    // a machine that is busy may take longer, but not always
    if (found && (name.startsWith('DELETE') || (await isTooLong()))) tooLong.push(found)
  }
  expect(tooLong).toEqual([])

  // he leaves, and thousands of records go bit by bit
  expect((await user('DELETE /member/user/delete', { password: '1234' })).code).toBe(0)
  // Names the kinds of which something is left, so a failure tells where leaving forgot records.
  expect([...kinds.values()].filter(kind => kind.find(owner).length).map(({ kind }) => kind)).toEqual([])
}, 300_000)

test('whatever a backup brings, and in what quantity, no call holds up others for long', async () => {
  // Comes before the mock below, which takes the place of its spy on onlyReading. Surveys then end
  // with 503, which isn't the 500 that counts as a failure.
  const done = watchTurns()
  // that is read and counted in threads of its own
  vi.spyOn(Db.prototype, 'onlyReading').mockImplementation(() => refuse('内容太多，没能算完', 503))
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  const [empty, full] = ['empty', 'full'].map(name => join(dataDir, name)) as [string, string]
  // One user is registered once and his folder copied for each kind. His token holds in every
  // copy, because his session is copied along. The server must be closed before, so that the files
  // are complete.
  const first = await createServer({ dataDir: empty })
  const { data } = await callerOf(first)<Session>('POST /member/auth/register', {
    mobile: '13800000000',
    password: '1234',
  })
  await first.close()

  const tooLong: object[] = []
  let calls: ReturnType<typeof everyCall> | undefined
  for (const kind of [...kinds.values()].filter(({ kind }) => isKept(kind) || kind === 'notification')) {
    cpSync(empty, full, { recursive: true })
    const server = await createServer({ dataDir: full })
    const user = callerOf(server, data.accessToken)
    const db = new Db(full)
    const owner = ownerOf(Number(data.userId), db, Date.now())
    db.transaction(() => fillWith(owner, kind, 95))
    // Made once, from the first folder filled, and used for all kinds: the user has the same id in
    // each copy.
    calls ??= everyCall(owner)
    db.close()
    for (const { name, route, payload } of calls) {
      const isTooLong = async () => {
        // Throws away what was measured before, such as the start of the server, so that the next
        // answer is about this call alone.
        done()
        const { code } = await user(route, payload)
        const { ms } = done()
        return (code === 500 || ms > 100) && { kind: kind.kind, name, code, ms }
      }
      const found = await isTooLong()
      // some do it but once, and no machine is as busy as that
      if (found && (found.ms > 1000 || name.startsWith('DELETE') || (await isTooLong()))) tooLong.push(found)
    }
    await server.close()
    // The next kind must start from the clean copy, not on top of this one.
    rmSync(full, { recursive: true })
  }
  expect(tooLong).toEqual([])
}, 900_000)

test('thousands of brackets, one in another, are refused, and fill no log', async () => {
  const user = await person()
  // Only listens: what is logged still appears, and the end of the test checks that there was
  // nothing.
  const log = vi.spyOn(console, 'error')
  onTestFinished(() => log.mockRestore())
  const { data: id } = await user<number>('POST /tallora/memo/create', { title: '一' })
  const deep = '['.repeat(20_000) + ']'.repeat(20_000)
  // Once in a field of the record itself and once in what the device says was there before, as
  // both are read from the body.
  for (const body of [`{"id":${id},"tags":${deep}}`, `{"id":${id},"title":"二","before":{"title":${deep}}}`]) {
    const reply = await user('PUT /tallora/memo/update', body, { 'content-type': 'application/json' })
    expect(reply).toMatchObject({ code: 400, msg: '请求的格式不对' })
  }
  expect(log).not.toHaveBeenCalled()
})

test('thousands of tasks that wait for each other in a row are looked through in a moment', async () => {
  const folder = join(dataDir, 'row')
  const user = await (await startServer({ dataDir: folder })).person()
  const { id } = (await user<User>('GET /member/user/get')).data
  const db = new Db(folder)
  onTestFinished(() => db.close())
  const owner = ownerOf(Number(id), db, Date.now())
  db.transaction(() => {
    for (let taskId = 1; taskId <= 3000; taskId++) {
      kinds.get('task')!.insert(owner, { id: taskId, title: '等' })
      // Makes one chain: 2 waits for 1, 3 for 2, up to 3000. Letting 1 wait for 3000 closes the
      // circle, which shows only after going through all of it.
      if (taskId > 1) kinds.get('taskDependency')!.insert(owner, { taskId, dependsOnTaskId: taskId - 1 })
    }
  })
  const start = processorTime()
  const { msg } = await user('POST /tallora/task-dependency/create', { taskId: 1, dependsOnTaskId: 3000 })
  expect(msg).toBe('事项之间不能互相等待')
  // The server runs in this process, so its work is in this number.
  expect(processorTime() - start).toBeLessThan(200)
})

test('thousands of bookings that know their category by a word get it bit by bit; a book takes its notes one by one', async () => {
  const folder = join(dataDir, 'words')
  const user = await (await startServer({ dataDir: folder })).person()
  const { id } = (await user<User>('GET /member/user/get')).data
  const db = new Db(folder)
  onTestFinished(() => db.close())
  const owner = ownerOf(Number(id), db, Date.now())
  const times = { createTime: owner.now, updateTime: owner.now }
  db.transaction(() => {
    // Inserted directly, with the category's name but no id, and with exactly as many notes as a
    // book may have.
    for (let i = 0; i < 5000; i++) {
      kinds.get('account')!.insert(owner, { type: 1, categoryName: '餐饮', accountDate: owner.today, ...times })
      kinds.get('bookNote')!.insert(owner, { bookId: 1, ...times })
    }
    kinds.get('book')!.insert(owner, { id: 1, title: '红楼梦', ...times })
  })
  const untied = () => kinds.get('account')!.count(owner, sql`categoryId IS NULL`)
  await user('GET /tallora/account/category/list')
  // One call ties some bookings but not all; the work that falls due later does the rest.
  expect([untied() > 0, untied() < 5000]).toEqual([true, true])
  await doDue(new Turns(), ownerOf(0, db, Date.now()))
  expect(untied()).toBe(0)

  // With 5000 notes there already, one more is refused by its id, while the call itself succeeds.
  const notes = { dataType: 'bookNote', records: [{ id: 9000, bookId: 1, content: '多了' }] }
  const { data } = await user('POST /tallora/backup/restore', notes)
  expect(data).toMatchObject({ restored: 0, refused: [{ id: 9000, msg: '最多放 5000 项' }] })
})

test('however many notices somebody has, all are marked as read in a moment, and only the last are kept', async () => {
  const folder = join(dataDir, 'notices')
  const user = await (await startServer({ dataDir: folder })).person()
  const { id } = (await user<User>('GET /member/user/get')).data
  const db = new Db(folder)
  onTestFinished(() => db.close())
  const owner = ownerOf(Number(id), db, Date.now())
  const notices = kinds.get('notification')!
  const about = { type: 'SYSTEM', title: '旧', readStatus: 1, createTime: owner.now, updateTime: owner.now }
  // The first notice and 60,000 copies make 60,001.
  db.transaction(() => repeat(owner, notices, [notices.insert(owner, about)], 60_000))
  const done = watchTurns()
  expect((await user('PUT /tallora/notification/mark-all-read')).code).toBe(0)
  expect(done().ms).toBeLessThan(100)
  for (let i = 0; i < 3; i++) await user<object[]>('GET /tallora/notification/list')
  // Each look at the list removes 200 at most, so three leave 59,401: the surplus goes in small
  // pieces, too.
  expect(notices.count(owner)).toBe(60_001 - 3 * 200)
})

test('of requests that somebody never ends, the first are given up', async () => {
  const { data } = await call<Session>('POST /member/auth/register', { mobile: '13900000003', password: '1234' })
  const headers = { authorization: `Bearer ${data.accessToken}`, 'content-type': 'application/json' }
  const ended: number[] = []
  const sent = Array.from({ length: 20 }, (_, i) => {
    // Announces four million bytes, of which one is sent. The server sets memory aside by the
    // announced length. Without an agent each request has its own connection, so one can be cut
    // without the others.
    const options = { method: 'POST', headers: { ...headers, 'content-length': 4_000_000 }, agent: false }
    const body = request(`${address}/api/tallora/backup/restore`, options).on('error', () => ended.push(i))
    body.write('{')
    return body
  })
  // The server makes room by cutting connections, which shows here as errors. More than ten must
  // go, but not all, and the same user can still write meanwhile.
  await expect.poll(() => ended.length).toBeGreaterThan(10)
  expect((await callerOf(app, data.accessToken)('POST /tallora/memo/create', { title: '还能写' })).code).toBe(0)
  expect(ended.length).toBeLessThan(20)
  for (const body of sent) body.destroy()
})

test('what was given up isn’t gone on with, and fills no memory', async () => {
  const { app } = await startServer()
  const address = await app.listen({ port: 0 })
  const mobile = '13900000004'
  const { data } = await callerOf(app)<Session>('POST /member/auth/register', { mobile, password: '1234' })
  const headers = { authorization: `Bearer ${data.accessToken}`, 'content-type': 'application/json' }
  const write = { method: 'POST', url: '/tallora/memo/create', headers, body: '{"title":"x"}' }
  // 200 small writes, and blanks that JSON allows at the end: they make the body big enough that
  // twenty of them don't fit into the memory together.
  const body = JSON.stringify(Array(200).fill(write)) + ' '.repeat(3_800_000)
  const send = () => fetch(`${address}/api/tallora/sync/together`, { method: 'POST', headers, body }).catch(() => {})
  await Promise.all(Array.from({ length: 20 }, send))
  // Time for anything that wrongly goes on to show itself.
  await pause(300)
  const { data: memos } = await callerOf(app, data.accessToken)<object[]>('GET /tallora/memo/list')
  // At least one parcel's worth of 200 is written, but far from the 4000 that all twenty hold.
  expect(memos.length).toBeGreaterThan(199)
  expect(memos.length).toBeLessThan(2500)
})

test('a long list is whole, and what is written meanwhile changes nothing of its form', async () => {
  const { person } = await startServer()
  const ann = await person()
  const description = 'x'.repeat(1000)
  const ids: number[] = []
  for (let i = 0; i < 300; i++)
    ids.push((await ann<number>('POST /tallora/task/create', { title: `${i}`, description })).data)
  // Sent together, so the deletion may fall before, between or after the pieces of the list.
  // Whether the first id is in it is therefore left open; the others must be there, newest first.
  const [list] = await Promise.all([
    ann<{ id: number }[]>('GET /tallora/task/list'),
    ann(`DELETE /tallora/task/delete?id=${ids[0]}`),
  ])
  expect(list.data.map(({ id }) => id).filter(id => id !== ids[0])).toEqual(ids.slice(1).reverse())
})

test('a full room takes nothing more, until something is deleted', async () => {
  const ann = await person()
  const write = (i: number) =>
    ann<number>('POST /tallora/memo/create', { content: 'x'.repeat(9000) }, { 'change-id': `change_${i}` })
  const ids: number[] = []
  let reply = await write(0)
  // Ends with the first refusal, whose reply isn't among the ids.
  for (let i = 1; reply.code === 0; i++) {
    ids.push(reply.data)
    reply = await write(i)
  }
  expect(ids.length).toBeGreaterThan(5)
  expect(reply.msg).toBe('你的记录已占满 0.1 MB，请先删除一些，并清空回收站')
  // A full room still lets a record shrink. The 9000 characters set free take one more memo, but
  // not a second.
  expect((await ann(`PUT /tallora/memo/update`, { id: ids[0], content: '短' })).code).toBe(0)
  expect((await write(50)).code).toBe(0)
  expect((await write(51)).code).toBe(400)
  for (const id of ids) expect((await ann(`DELETE /tallora/memo/delete?id=${id}`)).code).toBe(0)
  expect((await write(52)).code).toBe(400) // they wait in the trash
  const { data: trash } = await ann<{ id: number }[]>('GET /tallora/trash')
  expect(
    (
      await ann(
        'DELETE /tallora/trash/batch',
        trash.map(({ id }) => id),
      )
    ).code,
  ).toBe(0)
  expect((await write(53)).code).toBe(0)
})

test('who works in the name of another fills that one’s room, but for the last fifth, and none of his own', async () => {
  const [maker, member] = [await person(), await person()]
  const { data } = await maker<{ id: number; inviteCode: string }>('POST /tallora/family/create', { name: '家' })
  await member(`POST /tallora/family/accept-invite?inviteCode=${data.inviteCode}`)
  // It repeats, so ticking it off makes the next one, and the member's ticks fill the room of the
  // maker, whose task it is.
  const task = { title: '浇花', description: 'x'.repeat(2000), repeatType: 1, dueDate: '2030-01-01T08:00:00' }
  await maker('POST /tallora/task/create', { ...task, familyId: data.id })
  const next = async () =>
    (await member<{ id: number }[]>(`GET /tallora/task/list?familyId=${data.id}&status=0`)).data[0]!.id
  const tick = async () => member(`PUT /tallora/task/status?id=${await next()}&status=2`)
  let reply = await tick()
  // The bound only keeps the test from running for ever if no refusal comes.
  for (let i = 0; i < 100 && reply.code === 0; i++) reply = await tick()
  expect(reply).toMatchObject({ code: 429, msg: '对方的记录快满了，请等对方删除一些' })
  // About 20 kB are kept for the maker, so 9000 characters still fit; the member's own room hasn't
  // been touched.
  expect((await maker('POST /tallora/memo/create', { content: 'x'.repeat(9000) })).code).toBe(0)
  expect((await member('POST /tallora/memo/create', { content: 'x'.repeat(9000) })).code).toBe(0)
})

test('files have a room of their own; nothing stays of what found no place', async () => {
  const ann = await person()
  // Written as latin1, so that \x89 stays one byte and the beginning is that of a PNG. At some 40
  // kB each, two files fit into 0.1 MB and a third doesn't.
  const form = Buffer.from(
    `--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\n\x89PNG\r\n\x1a\n${'x'.repeat(40_000)}\r\n--x--\r\n`,
    'latin1',
  )
  const send = () => ann('POST /infra/file/upload', form, { 'content-type': 'multipart/form-data; boundary=x' })
  // All at once, so that each is checked while others are still arriving.
  const replies = await Promise.all([send(), send(), send(), send()])
  expect(replies.filter(({ code }) => code === 0)).toHaveLength(2)
  expect((await send()).msg).toBe('你的图片和录音已占满 0.1 MB')
  expect(readdirSync(join(dataDir, 'uploads'))).toHaveLength(2)
  expect(readdirSync(join(dataDir, 'arriving'))).toEqual([])
})

test('a write that was on its way when its user signed out is refused', async () => {
  const { data } = await call<Session>('POST /member/auth/register', { mobile: '13900000001', password: '1234' })
  const user = callerOf(app, data.accessToken)
  const rest = { signal: undefined as (() => void) | undefined }
  // Sends half a body and holds the rest until `signal` is called, which puts the sign-out between
  // the check of the token and the write.
  const body = new ReadableStream<Uint8Array>({
    async start(stream) {
      stream.enqueue(Buffer.from('{"title":'))
      await new Promise<void>(done => (rest.signal = done))
      stream.enqueue(Buffer.from('"迟"}'))
      stream.close()
    },
  })
  const late = fetch(`${address}/api/tallora/memo/create`, {
    method: 'POST',
    headers: { authorization: `Bearer ${data.accessToken}`, 'content-type': 'application/json' },
    body,
    duplex: 'half',
  } as RequestInit)
  // The head must have arrived while the user was still signed in, or he would be refused at the
  // door and the later check never reached.
  await pause(100)
  now += 3 * 3_600_000 // the access token has run out, and signs out all the same
  expect((await user('POST /member/auth/logout')).data).toBe(true)
  rest.signal?.()
  expect(await (await late).json()).toMatchObject({ code: 401 })
  expect((await call(`POST /member/auth/refresh-token?refreshToken=${data.refreshToken}`)).code).toBe(401)
})

test('a write counts though its sender has hung up', async () => {
  const { data } = await call<Session>('POST /member/auth/register', { mobile: '13900000002', password: '1234' })
  const headers = { authorization: `Bearer ${data.accessToken}`, 'content-type': 'application/json' }
  const sent = request(`${address}/api/tallora/memo/create`, { method: 'POST', headers }).on('error', () => {})
  // Breaks the connection as soon as the body has been handed over, without waiting for an answer;
  // so only the list can tell that the memo was written.
  sent.end('{"title":"再见"}', () => sent.socket?.resetAndDestroy())
  const memos = () => callerOf(app, data.accessToken)('GET /tallora/memo/list')
  await expect.poll(memos).toMatchObject({ data: [{ title: '再见' }] })
})

test('a damaged database is found at the start', async () => {
  const folder = join(dataDir, 'damaged')
  const app = await createServer({ dataDir: folder })
  await app.close()
  // Overwrites 4096 bytes from 20,480 on. The beginning of the file stays whole, so it still looks
  // like a database and only a check of its contents finds the damage.
  const file = openSync(join(folder, 'tallora.db'), 'r+')
  writeSync(file, Buffer.alloc(4096, 7), 0, 4096, 5 * 4096)
  closeSync(file)
  await expect(createServer({ dataDir: folder })).rejects.toMatchObject({ code: expect.stringMatching(/^SQLITE_/) })
})
