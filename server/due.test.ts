import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { User } from '#core/session'
import { Db } from './database'
import { doDue, due } from './due'
import { kinds } from './kinds'
import { ownerOf } from './owner'
import { startServer } from './testing'
import { Turns } from './turns'

test('due work gives way to people, and one piece that fails stops no other', async () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  const done: string[] = []
  const turns = new Turns()
  const piece = (name: string) => () => {
    const end = performance.now() + 5
    while (performance.now() < end);
    if (name === 'broken') throw new Error(name)
    done.push(name)
  }
  due('first', () => ['a', 'broken', 'b', 'c'].map(piece))
  due('second', () => {
    throw new Error('broken')
  })
  due('third', () => [piece('d')])
  const work = doDue(turns, ownerOf(0, new Db(':memory:'), 0))
  await turns.take('somebody', () => done.push('somebody'))
  expect(done.length).toBeLessThan(3)
  await work
  expect(done.filter(name => name !== 'somebody')).toEqual(['a', 'b', 'c', 'd'])
  expect(complaint.mock.calls.map(([name]) => name)).toEqual(expect.arrayContaining(['first', 'second']))
  for (const name of ['first', 'second', 'third']) due(name, () => [])
  complaint.mockRestore()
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
  const made = async () => {
    await doDue(new Turns(), ownerOf(0, db, now))
    return kinds.get('notification')!.find(ownerOf(id as number, db, now))
  }
  now += 30 * 60_000
  expect(await made()).toEqual([])
  now += 40 * 60_000
  expect(await made()).toMatchObject([{ type: 'TASK', title: '交房租' }])
})
