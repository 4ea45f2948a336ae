/*
 * Tries surveys through routes, against the database files and in worker threads. The declarations
 * at the top serve the first test, whose calls build on each other's counts. The second searches
 * the raw bytes on disk while another connection reads. The third gives the threads a tiny script
 * and moves a fake clock, so that queueing and the time limit show quickly.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Db, databaseOf, logOf, sql } from './database'
import { text } from './fields'
import { summary } from './long'
import { type Owner, ownerOf } from './owner'
import { records } from './records'
import { refuse } from './refusal'
import { routes } from './routes'
import { openThreads, survey } from './survey'
import { startServer } from './testing'

const shells = records('shell', { name: text(10) }, { backup: false })
/**
 * The refusal becomes a plain reply in `attempt` and is thrown anew by `ask`, so its code and text
 * reach the caller. With `least` 2, one shell is refused and two give `{ count: 2 }`.
 */
const countShells = survey('shells', (user: Owner, { least }: { least: number }) => {
  const count = shells.count(user)
  return count < least ? refuse('太少了') : { count }
})
const breakShells = survey('broken', (user: Owner) => shells.create(user, {}))
const beach = routes('/beach', {
  'POST /find': { run: ({ user }) => shells.create(user, { name: '海螺' }) },
  'GET /names': {
    run: ({ user }) =>
      summary(
        () => shells.each(user),
        ({ name }) => name,
        all => all.join(),
      ),
  },
  'GET /count': {
    prepare: async ({ user }) => {
      const found = await countShells(user, { least: 2 })
      return () => found
    },
  },
  'GET /broken': {
    prepare: async ({ user }) => {
      await breakShells(user, {})
      return () => true
    },
  },
})

test('a survey sees what was written before, and can write nothing itself', async () => {
  const { person } = await startServer({ modules: [beach, (await import('./modules/auth')).default] })
  const user = await person()
  await user('POST /beach/find')
  expect(await user('GET /beach/count')).toMatchObject({ code: 400, msg: '太少了' })
  await user('POST /beach/find')
  expect((await user('GET /beach/names')).data).toBe('海螺,海螺')
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await user('GET /beach/broken')).code).toBe(500)
  expect(String(complaint.mock.calls[0])).toContain('The survey "broken" tried to write')
  complaint.mockRestore()
  // Had the broken survey written its shell, this would be 3.
  expect((await user('GET /beach/count')).data).toEqual({ count: 2 })
})

test('what is deleted while somebody reads leaves the files when he is done', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'survey-'))
  const [db, file] = [new Db(folder), databaseOf(folder)]
  db.serve()
  db.define(sql`CREATE TABLE letter (text TEXT)`)
  db.run(sql`INSERT INTO letter VALUES ('a secret')`)
  const reader = new Database(file, { readonly: true })
  onTestFinished(() => {
    reader.close()
    db.close()
    rmSync(folder, { recursive: true })
  })
  // In SQLite, BEGIN alone takes no snapshot: the SELECT does, and holds it until COMMIT.
  reader.exec('BEGIN; SELECT * FROM letter')
  db.run(sql`DELETE FROM letter`)
  db.wipe()
  const isThere = () => [file, logOf(folder)].some(path => readFileSync(path).includes('a secret'))
  expect(isThere()).toBe(true)
  reader.exec('COMMIT')
  // Nothing more is asked of `db` after the commit, so it must finish by itself, hence the
  // polling.
  await expect.poll(isThere, { timeout: 5000 }).toBe(false)
})

test('in a thread nobody holds others up, and what never ends is given up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'survey-'))
  const db = new Db(folder)
  const script = join(folder, 'thread.mjs')
  // Answers with the user's id, where the surveys' own work would give 0: a 1 or 2 below proves
  // that the thread replied.
  writeFileSync(
    script,
    `import { parentPort } from 'node:worker_threads'
    parentPort.on('message', ({ name, user }) => {
      while (name === 'endless');
      parentPort.postMessage({ told: user })
    })`,
  )
  const close = openThreads(db, script, '')
  // Comes before the first survey is asked, because sending a job sets its limit with
  // `setTimeout`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(async () => {
    vi.useRealTimers()
    await close()
    db.close()
    rmSync(folder, { recursive: true })
  })
  const [endless, short] = [survey('endless', () => 0), survey('short', () => 0)]
  const [ann, bob] = [ownerOf(1, db, 0), ownerOf(2, db, 0)]
  // One endless and 29 short make 30, as much as one person may have waiting, all in one thread's
  // line. The next is refused, while bob gets the other thread.
  const [first, ...others] = [endless(ann, {}), ...Array.from({ length: 29 }, () => short(ann, {}))]
  await expect(short(ann, {})).rejects.toThrow('请求太多，请稍后再试')
  expect(await short(bob, {})).toBe(2)
  // Ends the looping thread; the 29 behind it are answered by a new one.
  vi.advanceTimersByTime(10_000)
  await expect(first).rejects.toThrow('内容太多，没能算完')
  expect(new Set(await Promise.all(others))).toEqual(new Set([1]))
})
