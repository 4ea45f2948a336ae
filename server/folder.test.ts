// What may happen to the folder in which everything is kept, and to its disk.
import { copyFileSync, cpSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Session } from '#core/session'
import type { Envelope, Fields } from '#core/value'
import { createServer } from './app'
import { isCopyDue, makeCopy } from './copy'
import { Db, databaseOf, heads, logOf } from './database'
import { copyOf, openBeside } from './folder'
import { isFromGap } from './numbers'
import { routes } from './routes'
import { callerOf } from './testing'

function folder() {
  const path = mkdtempSync(join(tmpdir(), 'folder-'))
  onTestFinished(() => rmSync(path, { recursive: true }))
  return path
}
/**
 * Can be called again for a folder that was used before: the answer to the registration isn't
 * looked at, and the login finds the account that is there.
 */
async function open(dataDir: string) {
  const app = await createServer({ dataDir })
  const account = { mobile: '13800000001', password: '1234' }
  const call = callerOf(app)
  await call('POST /member/auth/register', account)
  const { data } = await call<Session>('POST /member/auth/login', account)
  const user = callerOf(app, data.accessToken)
  const write = async (title: string) => (await user<number>('POST /tallora/memo/create', { title })).data
  const list = async () => (await user<Fields[]>('GET /tallora/memo/list')) as Envelope<Fields[]> & { version: number }
  const titles = async () => (await list()).data.map(({ title }) => title)
  return { app, user, write, list, titles }
}

test('one server at a time has the folder, and other programs may look in', async () => {
  const dataDir = folder()
  const { app, write, titles } = await open(dataDir)
  await write('一')
  // The first server still holds the lock on the folder, which is a file apart from the database:
  // that's why another program can read below.
  await expect(createServer({ dataDir })).rejects.toThrow('正被另一个澄序记服务器使用')
  const other = new Database(databaseOf(dataDir))
  expect(other.prepare('SELECT title FROM memo').pluck().get()).toBe('一')

  // where one writes, people read on, and whoever writes waits
  other.exec('BEGIN IMMEDIATE')
  // Not awaited before the COMMIT: the other program holds the right to write, and this would wait
  // for it in vain.
  const second = write('二')
  // Readers see what was last committed, so they needn't wait for the writer.
  expect(await titles()).toEqual(['一'])
  other.exec('COMMIT')
  await second
  expect(await titles()).toEqual(['二', '一'])
  other.close()
  await app.close()
  // Starts only if `close` has given the folder back.
  await (await createServer({ dataDir })).close()
})

test('a folder that lacks its database, or the log of one that is open, is not begun anew', async () => {
  const [dataDir, killed] = [folder(), folder()]
  const { app, write } = await open(dataDir)
  await write('一')
  // Taken while the server is open, so the database says in its head that it needs its log.
  // Without that mark a missing log would go unnoticed.
  cpSync(dataDir, killed, { recursive: true }) // as a power cut leaves it
  await app.close()
  const log = readFileSync(logOf(killed))
  rmSync(logOf(killed))
  await expect(createServer({ dataDir: killed })).rejects.toThrow('缺少日志 tallora.db-wal')
  // With the log back the same folder opens, and the record is there: the refusal has changed
  // nothing.
  writeFileSync(logOf(killed), log)
  const found = await open(killed)
  expect(await found.titles()).toEqual(['一'])
  await found.app.close()

  makeCopy(dataDir)
  const copy = readFileSync(copyOf(dataDir))
  // A database of no bytes counts as none, and the other things in the folder show that there was
  // one.
  writeFileSync(databaseOf(dataDir), '') // the copy was put back on a full disk
  // The first round meets the empty file and removes it at its end, so the second meets none.
  for (const _ of ['empty', 'missing']) {
    await expect(createServer({ dataDir })).rejects.toThrow('却没有数据库 tallora.db')
    // Copying has to refuse as well, or the last good copy would be replaced by one of nothing.
    expect(() => makeCopy(dataDir)).toThrow('却没有数据库 tallora.db')
    expect(readFileSync(copyOf(dataDir)).equals(copy)).toBe(true)
    rmSync(databaseOf(dataDir), { force: true })
  }
})

test('of two copies that are made at once neither spoils the other, and an empty one is not begun with', async () => {
  const dataDir = folder()
  const { app, write, titles } = await open(dataDir)
  await write('一')
  const copyTo = Db.prototype.copyTo
  // The second copy is begun from within the first, when that has written its data but `makeCopy`
  // hasn't returned: so they meet for certain, without any timing.
  const meeting = vi.spyOn(Db.prototype, 'copyTo').mockImplementationOnce(function (this: Db, path) {
    copyTo.call(this, path)
    expect(() => makeCopy(dataDir, '', 0)).toThrow('另一份副本还在制作')
  })
  onTestFinished(() => meeting.mockRestore())
  makeCopy(dataDir)
  expect(await titles()).toEqual(['一'])
  await app.close()
  // The copy bears a mark of its own in its head, by which the server knows that a log lying
  // beside it belongs to the former database, and removes it.
  copyFileSync(copyOf(dataDir), databaseOf(dataDir))
  const again = await open(dataDir)
  expect(await again.titles()).toEqual(['一'])
  await again.app.close()

  const elsewhere = folder()
  const empty = new Database(databaseOf(elsewhere))
  // Nothing but the mark of a copy, without a table: such a file is no longer than a page of 4096
  // bytes, and size and mark together give it away.
  empty.pragma(`user_version = ${heads.copy}`)
  empty.close()
  await expect(createServer({ dataDir: elsewhere })).rejects.toThrow('是一份空的副本')
})

test.each([
  ['in the same night', '2027-02-02T02:50:00+08:00', false],
  ['in the next one', '2027-02-02T03:10:00+08:00', true],
  ['after the clock was put back a year', '2026-02-01T12:00:00+08:00', true],
])('whether a copy is due %s', (_, time, isDue) => {
  const dataDir = folder()
  // At 2:50 the next night this copy is 22 hours and 50 minutes old, at 3:10 it is 23 hours and 10
  // minutes. In the third case it seems to come from the future, and waiting for its age would
  // take a year.
  const made = new Date('2027-02-01T04:00:00+08:00')
  writeFileSync(copyOf(dataDir), '')
  utimesSync(copyOf(dataDir), made, made)
  expect(isCopyDue(dataDir, Date.parse(time))).toBe(isDue)
})

test('a program beside the server says what it lacks: data, or the right to read them', () => {
  const dataDir = folder()
  expect(() => openBeside(dataDir)).toThrow('请先启动一次服务器')
  // A folder that doesn't exist passes the check of rights, and gets the same advice as an empty
  // one.
  expect(() => openBeside(join(dataDir, 'nowhere'))).toThrow('请先启动一次服务器')
  writeFileSync(join(dataDir, 'file'), '')
  // A path that leads through a plain file fails with another code than ENOENT, and whatever isn't
  // ENOENT is told as a lack of rights.
  expect(() => openBeside(join(dataDir, 'file', 'data'))).toThrow('没有权限')
})

test('a copy is put back, whatever lies beside it: no number is given twice, and those that were lost are known', async () => {
  const [dataDir, killed] = [folder(), folder()]
  const first = await open(dataDir)
  const kept = await first.write('留下')
  const { version: known } = await first.list()
  makeCopy(dataDir)
  // Written after the copy, so it is missing once that is put back, though its number has been
  // given out.
  const lost = await first.write('丢失')
  const { version: late } = await first.list()
  cpSync(dataDir, killed, { recursive: true })
  await first.app.close()

  // Replaces the database alone: the log of the former one still lies beside it and has to go
  // before anything is read.
  copyFileSync(copyOf(dataDir), databaseOf(killed))
  const { app, write, titles, list } = await open(killed)
  expect(await titles()).toEqual(['留下'])
  const next = await write('后来')
  const db = new Db(killed)
  // In turn: written before the copy, between copy and loss, and after the return. Only the middle
  // one is from the gap; `next` may not get the number of `lost`, or a device that knows that one
  // would take them for the same.
  expect([kept, lost, next].map(id => isFromGap(db, id, 'memo'))).toEqual([false, true, false])
  // The same for the versions of the list, which are asked for without a kind.
  expect([known, late, (await list()).version].map(count => isFromGap(db, count))).toEqual([false, true, false])
  db.close()
  await app.close()
})

test.each([
  ['ENOSPC', 507, '磁盘已满', '请腾出空间'],
  ['SQLITE_CORRUPT', 500, '数据库已损坏', '按 README 用副本恢复'],
  ['ENOENT', 500, '文件不见了', '请关掉服务器，放回文件'],
])('%s is told to the user, and once to the operator with what to do', async (code, number, told, mend) => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => complaint.mockRestore())
  const run = () => {
    // The message says nothing of use, so both texts have to follow from the code.
    throw Object.assign(new Error('trouble'), { code })
  }
  const app = await createServer({ dataDir: ':memory:', modules: [routes('/x', { 'GET /y': { open: true, run } })] })
  for (const _ of [1, 2])
    expect(await callerOf(app)('GET /x/y')).toMatchObject({ code: number, msg: expect.stringContaining(told) })
  // One call with one argument, after two failures: the second is told to the user but not to the
  // operator again.
  expect(complaint.mock.calls).toEqual([[expect.stringContaining(mend)]])
  await app.close()
})
