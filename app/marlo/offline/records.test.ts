// A list whose server tells what has changed in it since it was last asked.
import { beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import type { Fields, Id } from '#core/value'
import { userChanged } from '@/marlo/seams'
import { kept } from '@/phone/kept'
import { appHidden } from '@/phone/open-pages'
import { storage } from '@/phone/storage'
import type { Kind } from './kinds'
import * as outbox from './outbox'
import { offlineRecords } from './records'
import { noteTaken } from './taken'

// `pages` answers an empty list and `relaunch` does nothing, so the stores run here without any
// page.
vi.mock('@/phone/nav', () => ({ pages: () => [], relaunch: async () => {} }))

type Record = { id: Id; title: string }
const record = (id: number, title = `第 ${id} 条`) => ({ id, title })
/** What the list's call is asked, and answers. */
const list = vi.fn<(query: Fields) => Promise<never>>()
const detail = vi.fn<() => Promise<never>>()
/**
 * Good for one call only: once the queued answers are used up, `list` falls back to the `false`
 * that `beforeEach` sets.
 */
const answer = (fields: Fields) => list.mockResolvedValueOnce({ code: 0, msg: '', ...fields } as never)
/**
 * Without a `since` an answer is the whole list, not news to be joined to it.
 */
const whole = { version: 5, data: [3, 2, 1].map(id => record(id)) }

/** As after a start of the app: nothing is in memory. */
function open(more: Pick<Kind<Record>, 'begin' | 'early'> = {}) {
  // The store made below takes its kind's place in `kinds`, by which an earlier one knows that it
  // is left.
  userChanged.run()
  const none = async () => false as const
  return offlineRecords<Record>({
    dataType: 'memo',
    calls: { list, detail, create: none, update: none, delete: none },
    payload: fields => fields,
    normalize: fields => fields as Record,
    ...more,
  })
}
/** Answers how the list is fetched. */
function start() {
  const memos = open()
  return async () => (await memos.fetchList()).map(({ title }) => title)
}
/** The app is left, and its lists are written. */
async function leave() {
  appHidden.call()
  expect(await kept.keys('list:7:')).toHaveLength(1)
}

beforeEach(() => {
  // Has to come before the user is set, or it would remove him as well.
  storage.keys().forEach(storage.remove)
  storage.set('user-id', 7)
  storage.set('token', 'token')
  list.mockReset().mockResolvedValue(false as never) // nobody answers
})

test('news join the list, which the device keeps together with what it knows of', async () => {
  let titles = start()
  answer(whole)
  expect(await titles()).toEqual(['第 3 条', '第 2 条', '第 1 条'])
  // Joined to 3, 2, 1: 3 goes, 9 was never there and is passed over, 1 changes in its place, and 4
  // goes in front.
  answer({ version: 8, since: 5, gone: [3, 9], data: [record(1, '改过'), record(4)] })
  expect(await titles()).toEqual(['第 4 条', '第 2 条', '改过'])
  await leave()
  titles = start()
  expect(await titles()).toEqual(['第 4 条', '第 2 条', '改过'])
  answer({ version: 9, data: [record(5)] }) // everything: it can't tell what has changed since then
  expect(await titles()).toEqual(['第 5 条'])
  // The third call, after the restart, got no answer, so the fourth asks from version 8 again.
  expect(list.mock.calls.map(([query]) => query)).toEqual([{}, { since: 5 }, { since: 8 }, { since: 8 }])
})

test('on a new device the first rows of a long list show before the rest, and nobody takes them for all', async () => {
  const data = Array.from({ length: 300 }, (_, id) => record(id))
  const begin = (rows: readonly Fields[]) => ({ list: rows.slice(0, 2) })
  // the second device was told them by the start page's first script
  for (const more of [{ begin }, { begin, early: async () => begin(data) }]) {
    const memos = open(more)
    const shown: [number, boolean][] = []
    // Without `sync`, the watcher could run once for both changes and miss the moment with two
    // rows.
    watch(memos.list, rows => shown.push([rows.length, memos.isBeginning.value]), { flush: 'sync' })
    expect(await memos.openList()).toBe(false) // nobody answers
    answer({ version: 5, data })
    expect(await memos.openList()).toBe(true)
    expect(shown.filter(([count]) => count)).toEqual([
      [2, true],
      [300, false],
    ])
    // Only the lists go, so that the second round starts as a new device with the same user signed
    // in.
    storage.keys().forEach(key => key.startsWith('list:') && storage.remove(key))
  }
})

test('a record that was deleted while the news were on their way stays away, also without a network', async () => {
  const titles = start()
  answer(whole)
  await titles()
  // The deletion is noted after the list was asked and before it answers, so the answer still
  // tells of record 2.
  list.mockImplementationOnce(async () => {
    noteTaken(outbox.build({ dataType: 'memo', operation: 'delete', data: { id: 2 } }))
    return { code: 0, msg: '', version: 6, since: 5, gone: [], data: [record(2, '刚改过')] } as never
  })
  expect(await titles()).toEqual(['第 3 条', '第 1 条'])
  await leave()
  expect(await start()()).toEqual(['第 3 条', '第 1 条'])
})

test('what others deleted stays as long as it is being written to, and no longer', async () => {
  const titles = start()
  answer(whole)
  await titles()
  await outbox.add(outbox.build({ dataType: 'memo', operation: 'update', data: { id: 2, title: '我的' } }))
  answer({ version: 6, since: 5, gone: [2], data: [] })
  expect(await titles()).toContain('我的')
  // Every change is picked and `undefined` put in its place: nothing waits for record 2 any more.
  await outbox.edit(
    () => true,
    () => undefined,
  )
  answer({ version: 6, data: [record(3), record(1)] })
  expect(await titles()).toEqual(['第 3 条', '第 1 条'])
  expect(list.mock.lastCall).toEqual([{ since: 6, all: true }, expect.anything()]) // the server tells only once what is gone
})

test('an old answer about one record hides nothing that the list has told since', async () => {
  const memos = open()
  answer(whole)
  await memos.fetchList()
  let arrive = (_answer: never) => {}
  detail.mockReturnValueOnce(new Promise(done => (arrive = done)))
  const read = memos.fetchDetail(1)
  // `read` takes its stamp just before it calls `detail`. Only from here on is the question older
  // than the list's news, which is the case to be tested.
  await vi.waitFor(() => expect(detail).toHaveBeenCalled())
  answer({ version: 8, since: 5, gone: [], data: [{ ...record(1, '改过'), version: 8 }] })
  await memos.fetchList()
  // Version 4 is below the 8 that the list has told meanwhile, so `read` doesn't note this answer,
  // and `fetchDetail` gives the record as the list has it.
  arrive({ code: 0, msg: '', data: { ...record(1), version: 4 } } as never)
  expect(await read).toMatchObject({ title: '改过' })
})
