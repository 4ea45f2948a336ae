/*
 * Checks, through the server's own calls, what a list answers to a device that sends the count it
 * last got: either what was changed and deleted since then, or the whole list. An answer that
 * repeats `since` holds changes alone; one without it is whole. The first two tests share one
 * server and keep apart by making people of their own, while the last runs two servers in turn on
 * one folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Envelope, Fields } from '#core/value'
import { createServer } from './app'
import { callerOf, startServer } from './testing'

const { person } = await startServer()
type Person = Awaited<ReturnType<typeof person>>
type List = Envelope<Fields[]> & { version: number; since?: number; gone?: number[] }

const listOf = async (user: Person, query = '', kind = 'memo') =>
  (await user(`GET /tallora/${kind}/list${query}`)) as List
const add = async (user: Person, title: string) => (await user<number>('POST /tallora/memo/create', { title })).data
const titles = ({ data }: List) => data.map(({ title }) => title)

test('a device that tells which count it has gets what is new since then', async () => {
  const [user, other] = [await person(), await person()]
  const [kept, changed, gone] = [await add(user, '留下'), await add(user, '旧'), await add(user, '删除')]
  const first = await listOf(user)
  expect([titles(first), first.since]).toEqual([['删除', '旧', '留下'], undefined])

  await user('PUT /tallora/memo/update', { id: changed, title: '新' })
  await user(`DELETE /tallora/memo/delete?id=${gone}`)
  await add(user, '后来')
  await add(other, '别人的')
  // `kept` was written before the count and not touched since, so it is missing here; a deleted
  // record comes as a bare id.
  const changes = await listOf(user, `?since=${first.version}`)
  expect([titles(changes), changes.since, changes.gone]).toEqual([['后来', '新'], first.version, [gone]])
  expect(await listOf(user, `?since=${changes.version}`)).toMatchObject({
    version: changes.version,
    data: [],
    gone: [],
  })

  // A record has one row among the changes, and coming back replaces the one that said it was
  // gone: so it is in `data` and no longer in `gone`.
  const { data: bin } = await user<Fields[]>('GET /tallora/trash')
  await user(`POST /tallora/trash/restore/${bin[0]!.id}`)
  const restored = await listOf(user, `?since=${changes.version}`)
  expect([titles(restored), restored.gone]).toEqual([['删除'], []])

  // another's count, one from before the start, one from nowhere, and lists that aren't the whole
  expect((await listOf(other, `?since=${first.version - 3_600_000}`)).since).toBeUndefined()
  // A count above the one the kind stands at can't be compared, so all four come: the kept, the
  // changed, the later and the restored one.
  expect(titles(await listOf(user, `?since=${restored.version + 1}`))).toHaveLength(4)
  for (const query of ['title=新', 'pageNo=1']) expect((await listOf(user, `?${query}`)).version).toBeUndefined()
  expect(kept).toBeGreaterThan(0)
})

test('what follows in order stands in order, encrypted records too, and too much news is the whole list', async () => {
  const user = await person()
  const begin = async (startDate: string) => user('POST /tallora/period/create', { startDate })
  await begin('2026-03-01')
  const { version } = await listOf(user, '', 'period')
  await begin('2026-01-01')
  await begin('2026-02-01')
  const { data } = await listOf(user, `?since=${version}`, 'period')
  expect(data.map(({ startDate }) => startDate)).toEqual(['2026-02-01', '2026-01-01'])

  const { version: before } = await listOf(user)
  // `changesSince` tells up to 500 changes apart and reads one more to notice the excess: 500
  // still come as changes, the 501st brings the whole list.
  for (let i = 0; i < 500; i++) await add(user, `${i}`)
  expect((await listOf(user, `?since=${before}`)).since).toBe(before)
  await add(user, '500')
  expect((await listOf(user, `?since=${before}`)).since).toBeUndefined()
})

test('a server that was put back from a copy, or started anew, knows no earlier count', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'tallora-'))
  const started = async () => {
    const app = await createServer({ dataDir })
    return { app, call: callerOf(app) }
  }
  const { app, call } = await started()
  const { data } = await call<Fields>('POST /member/auth/register', { mobile: '13800009999', password: '1234' })
  const token = String(data.accessToken)
  const { version } = await listOf(callerOf(app, token))
  await app.close()
  // Same folder and token, so the user is still known. No memo was written in between: the higher
  // version comes from `firstCount`, and a `since` below that gets the whole list.
  const again = (await started()).app
  const told = await listOf(callerOf(again, token), `?since=${version}`)
  expect([told.since, told.version > version]).toEqual([undefined, true])
  await again.close()
  rmSync(dataDir, { recursive: true })
})
