/*
 * Checks, over the routes of a running server, what stands when two devices of one person write,
 * delete and bring back records out of order. The tests share the server, the person and the clock
 * `now`, which they move by hand, so each starts at the time that the one before left. `phone`
 * sends a write with headers that say which device it is, when the write was made and which
 * version it had seen. `read` then shows the record with its version and the texts that gave way.
 */
import { expect, test } from 'vitest'
import { verdict } from '#core/change'
import type { Session } from '#core/session'
import { digestOf, type Fields, fieldsOf } from '#core/value'
import { startServer } from './testing'

/**
 * The server asks for the time through this variable, so a test can let minutes pass, or turn them
 * back, without waiting.
 */
let now = Date.parse('2027-01-01T10:00:00Z')
const { person, call } = await startServer({ clock: () => now })
const user = await person()

/** A phone as the server hears it: it says when something was written, and what it had seen by then. */
const phone = (id: string) => ({
  // Unless told otherwise, a write is made at this moment by a device that has seen nothing, so
  // that its time alone has to decide.
  write: (data: object, madeAt = now, seen = 0) => user('PUT /tallora/memo/update', data, headers(id, madeAt, seen)),
  remove: (memo: unknown, seen = 0) =>
    user(`DELETE /tallora/memo/delete?id=${memo}`, undefined, headers(id, now, seen)),
})
const headers = (id: string, madeAt: number, seen: number) => ({
  'device-id': id,
  'made-at': String(madeAt),
  'seen-version': String(seen),
})
const [ann, bob] = [phone('a'), phone('b')]
const make = async () => (await user<number>('POST /tallora/memo/create', { title: '旧', content: '旧' })).data
const read = async (id: unknown) => fieldsOf((await user(`GET /tallora/memo/detail?id=${id}`)).data)
const minute = 60_000

test('of two writes to a field the later one stands, whichever comes first', async () => {
  const id = await make()
  now += 3 * minute
  // Counted from the creation, this title is written at minute 2 and the next one at minute 1,
  // though heard later. So 下午 stays, while the content of minute 1 still beats that of minute 0.
  await ann.write({ id, title: '下午' }, now - minute)
  await bob.write({ id, title: '上午', content: '上午' }, now - 2 * minute)
  expect(await read(id)).toMatchObject({ title: '下午', content: '上午' })
  // who had it before him knows better, whatever his clock says
  await bob.write({ id, title: '改过' }, now - 3 * minute, Number((await read(id)).version))
  expect(await read(id)).toMatchObject({ title: '改过', content: '上午' })
})

test('the newest text stands, though the clock of the server was put back before it was written', async () => {
  const id = await make()
  await ann.write({ id, title: '先前' })
  // The first title is now signed with a time two hours ahead of the clock. `timeOf` counts such a
  // time as 0, or no write would win for two hours.
  now -= 120 * minute
  for (const title of ['后来', '最后']) {
    await ann.write({ id, title }, now - 5) // it was a moment on its way
    // Made a minute before the title that was just written, it loses: once a field is signed by
    // the new clock, times are compared as usual again.
    await bob.write({ id, title: '更早' }, now - minute)
    expect(await read(id)).toMatchObject({ title })
    now += 10
  }
  // The clock is shared, so the tests that follow get it back.
  now += 120 * minute
})

test('what nobody can have had before him is passed over', async () => {
  const { data: id } = await user('POST /tallora/task/create', { title: '水', tags: '家' })
  // The told tags are 100,000 characters long, and priority isn't written at all. Neither may make
  // the update fail or leave a replaced text behind.
  const before = { title: '水', tags: '家,'.repeat(50_000), priority: 77 }
  expect((await user('PUT /tallora/task/update', { id, title: '茶', tags: '钱', before })).code).toBe(0)
  const { data } = await user(`GET /tallora/task/detail?id=${id}`)
  expect(data).toMatchObject({ title: '茶', tags: '钱', replaced: null })
})

test('a deletion gives way to a text that it did not know of, and to nothing else', async () => {
  const [edited, starred] = [await make(), await make()]
  // `starred` was made second, so whoever has seen this version knows both records as they were
  // created.
  const seen = Number((await read(starred)).version)
  now += minute
  await ann.write({ id: edited, content: '新' })
  await ann.write({ id: starred, isPinned: true })
  // The new content has a version above `seen` and comes from another device, so the deletion is
  // refused. The star is just as new to him, but it is no text.
  expect((await bob.remove(edited, seen)).code).toBe(verdict.unread)
  expect((await bob.remove(starred, seen)).code).toBe(0)
  expect((await ann.remove(edited, seen)).code).toBe(0) // his own text he knows
})

test('a text brings a deleted record back, also one that was overwritten before; a star does not', async () => {
  const id = await make()
  now += minute
  await bob.write({ id, title: '后来' })
  await bob.remove(id)
  expect((await ann.write({ id, isPinned: true })).code).toBe(verdict.gone)
  // Written half a minute before 后来, the title brings the record back without winning: 后来 stands,
  // and 先前 is kept in `replaced`.
  expect(await ann.write({ id, title: '先前' }, now - minute / 2)).toMatchObject({ code: 0, data: true })
  const { title, replaced } = await read(id)
  expect([title, JSON.stringify(replaced)]).toEqual(['后来', expect.stringContaining('先前')])
  // who deletes it again has to have heard of that
  const { version } = await read(id)
  // One version short, he can't have read the text that gave way, which is signed under `replaced`
  // with the version of its arrival.
  expect((await bob.remove(id, Number(version) - 1)).code).toBe(verdict.unread)
  expect((await bob.remove(id, Number(version))).code).toBe(0)
  // The title was written later than this, but the content was last written at the creation, so it
  // wins. Each field is weighed by itself.
  await ann.write({ id, content: '新' }, now - minute / 2)
  expect(await read(id)).toMatchObject({ title: '后来', content: '新' })

  await bob.remove(id, Number((await read(id)).version))
  const { data: entries } = await user<{ id: number }[]>('GET /tallora/trash')
  // With the trash emptied there is nothing left to bring back, so the next text is answered with
  // `homeless` instead.
  for (const entry of entries) await user(`DELETE /tallora/trash/${entry.id}`)
  expect((await ann.write({ id, content: '再写' })).code).toBe(verdict.homeless)
})

test('a period that comes back from the trash joins the one that was noted for its day since', async () => {
  const startDate = '2026-12-03'
  const { data: id } = await user('POST /tallora/period/create', { startDate, remark: '累' })
  await user(`DELETE /tallora/period/delete?id=${id}`)
  await user('POST /tallora/period/create', { startDate, notes: '早睡' })
  const { data: entries } = await user<Fields[]>('GET /tallora/trash')
  const entry = entries.find(({ dataTitle }) => String(dataTitle).endsWith('开始'))
  const { data } = await user(`POST /tallora/trash/restore/${entry?.id}`)
  // Each side had filled in one field that the other lacked, and both survive. The list below must
  // hold one record, not two for the same day.
  expect(data).toMatchObject({ remark: '累', notes: '早睡' })
  expect((await user('GET /tallora/period/list')).data).toMatchObject([{ remark: '累', notes: '早睡' }])
})

test('writes that come together are each signed, done and answered by themselves', async () => {
  const { data: session } = await call<Session>('POST /member/auth/register', {
    mobile: '13900000001',
    password: '1234',
  })
  const authorization = `Bearer ${session.accessToken}`
  // `more` replaces the default as a whole: with `{}` a write carries no authorization, even
  // though the request around it does.
  const write = (url: string, data: object, more: object = { authorization }) => ({
    method: 'POST',
    url,
    headers: { 'content-type': 'application/json', ...more },
    body: JSON.stringify(data),
  })
  const create = '/tallora/task/create'
  const writes = [
    write(create, { title: '一' }, { authorization, 'change-id': 'change_1' }),
    write(create, { title: '一' }, { authorization, 'change-id': 'change_1' }),
    write(create, {}),
    write(create, { title: '二' }, {}),
    write('/tallora/sync/together', []),
  ]
  const reply = await call<unknown[]>('POST /tallora/sync/together', writes, { authorization })
  const [made, again, refused, stranger, nested] = reply.data
  // Comparing the pair with itself shifted by one shows that both answers are equal and have code
  // 0: the same change-id is done once and answered twice.
  expect([made, again]).toEqual([again, expect.objectContaining({ code: 0 })])
  expect([refused, stranger, nested]).toMatchObject([{ msg: '请填写标题' }, { code: 401 }, { code: 400 }])
})

test('a text that gives way unread stays beside its record, whichever device is heard first', async () => {
  const id = await make()
  const replaced = async () => (await read(id)).replaced
  now += 3 * minute
  const writing = now
  await ann.write({ id, content: '安', before: { content: '旧' } }, writing - minute)
  // He says that he had 旧 before him, but 安 stands there by now. His later text wins, and 安 is
  // kept as one that he hadn't read.
  await bob.write({ id, content: '波', before: { content: '旧' } }, writing)
  const [first] = [{ field: 'content', text: '安', at: writing - minute, deviceId: 'a' }]
  expect(await read(id)).toMatchObject({ content: '波', replaced: [first] })

  // an older one, heard later; who goes on writing loses nothing of his own
  await ann.write({ id, content: '安安', before: { content: '安' } }, writing - minute / 2)
  const second = { ...first, text: '安安', at: writing - minute / 2 }
  // Her text of half a minute before loses to 波 and is kept. 安 leaves the list, since she says
  // that she wrote on from it.
  expect(await replaced()).toEqual([second])
  await bob.write({ id, content: '波波', before: { content: '波' } }, writing + 1)
  // Now 波波 gives way unread, while her own 安安 is dropped in the same manner.
  await ann.write({ id, content: '安安安', before: { content: '安安' } }, writing + 2)
  expect(await read(id)).toMatchObject({ content: '安安安', replaced: [{ text: '波波', deviceId: 'b' }] })

  // whoever has read the text may change it; a long one is told by its digest
  const long = '长'.repeat(3000)
  await bob.write({ id, content: long, before: { content: '安安安' } }, writing + 3)
  // The digest matches the long text that stands there, so it counts as read and isn't kept; 波波
  // remains from before.
  await ann.write({ id, content: '短', before: { content: digestOf(long) } }, writing + 4)
  expect(await replaced()).toMatchObject([{ text: '波波' }])
  // An empty `before` matches no text that stands, so each write pushes out the one before it. 波波,
  // 短 and 0 to 10 make 13 texts, of which the last 10 are kept: 1 to 10. The text 11 stands in the
  // record itself.
  for (let i = 0; i < 12; i++) await [ann, bob][i % 2]!.write({ id, content: `${i}`, before: { content: '' } })
  expect(((await replaced()) as Fields[]).map(({ text }) => text)).toEqual([
    '1',
    '2',
    '3',
    '4',
    '5',
    '6',
    '7',
    '8',
    '9',
    '10',
  ])
})

test('a new record that comes again when its first answer is long forgotten is still one, as it is by then', async () => {
  const make = (word: string, change: string) =>
    user<number>(
      'POST /tallora/memo/create',
      { title: word, isPinned: true, tempId: 'temp_1' },
      { 'change-id': change },
    )
  const { data: id } = await make('旧', 'change_1')
  now += minute
  await ann.write({ id, title: '新', isPinned: false, before: { title: '旧' } })
  // This time there is no change-id, so `tempId` alone tells that it is the same record. Made a
  // minute before the edit, it gets the known id back and changes neither the title nor the star.
  expect(
    (await user('POST /tallora/memo/create', { title: '旧', tempId: 'temp_1' }, headers('a', now - minute, 0))).data,
  ).toBe(id)
  expect(await read(id)).toMatchObject({ title: '新', isPinned: false })
  const { data: all } = await user<Fields[]>('GET /tallora/memo/list')
  expect(all.filter(({ tempId }) => tempId === 'temp_1')).toHaveLength(1)
})
