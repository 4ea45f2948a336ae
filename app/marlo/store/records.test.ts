/*
 * Checks `onlineRecords` against a small server held in a `Map`. `notes` builds a fresh server and
 * fresh records for each test, so nothing carries over between them. The first test follows one
 * record through its writes and through answers that refuse. The others hold a list back while
 * something is written, and check that the late answer is dropped and the question put again.
 */
import { expect, test, vi } from 'vitest'
import type { Envelope, Fields } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { OneWrite } from './one-write'
import { onlineRecords } from './records'

const answer = (data: unknown, code = 0): Envelope => ({ code, msg: '', data })
const normalize = (record: Fields) => {
  const note = String(record.note ?? record.remark ?? '')
  return { id: Number(record.id), name: String(record.name ?? ''), note, remark: note }
}

function notes() {
  // The server starts with one record, which the store doesn't have until it asks: the first
  // update has to fetch the detail before it can compare.
  const server = new Map<number, Fields>([[1, { id: 1, name: '秋季', remark: '旧' }]])
  const calls = {
    list: vi.fn(async (_query: Fields, _options: CallOptions) => answer([...server.values()])),
    detail: vi.fn(async (id: unknown) => answer(server.get(Number(id)) ?? null)),
    async create(record: Fields) {
      server.set(2, { ...record, id: 2 })
      // Only the id is answered, so the name expected of a creation must come from reading the
      // record back.
      return answer(2)
    },
    update: vi.fn(async (record: Fields) => {
      server.set(Number(record.id), { ...server.get(Number(record.id)), ...record })
      return answer(true)
    }),
    delete: async (id: unknown) => answer(server.delete(Number(id)), server.has(Number(id)) ? 400 : 0),
  }
  const payload = ({ name, remark, note }: Fields) => ({ name: name ?? '', remark: remark ?? note ?? '' })
  return { calls, records: onlineRecords({ dataType: 'note', calls, payload, normalize, names: [['remark', 'note']] }) }
}

type Notes = ReturnType<typeof notes>['records']

test('records are listed, made, changed and deleted; an update sends what was changed under whatever name', async () => {
  const { calls, records } = notes()
  await records.update({ id: 1, note: '新' })
  // `note` is settled to `remark`, the name in the payload. The name of the record is the same
  // before and after and isn't sent.
  expect(calls.update.mock.lastCall?.[0]).toEqual({ id: 1, remark: '新', before: { remark: '旧' } })
  expect(await records.create({ name: '春季' }, new OneWrite())).toMatchObject({ id: 2, name: '春季' })
  expect(records.list.value.map(({ id, note }) => [id, note])).toEqual([
    [2, ''],
    [1, '新'],
  ])
  expect([await records.remove(2), records.list.value.length]).toEqual([true, 1])
  // Neither the list nor the server has 9, so there is nothing to compare with and no update goes
  // out.
  expect(await records.update({ id: 9, name: '没有' })).toBeNull()

  // a page that opens it by its address shows no copy of what is gone; without an answer it does
  calls.detail.mockResolvedValueOnce(answer(null, 500))
  expect(await records.fetchDetail(1)).toMatchObject({ id: 1 })
  calls.detail.mockResolvedValueOnce(answer(null, 410))
  expect([await records.fetchDetail(1), records.find(1)]).toEqual([null, undefined])
})

test('the newest answer wins, and no list undoes a write that came after its question', async () => {
  const { calls, records } = notes()
  let arrive = (_: Envelope) => {}
  calls.list.mockReturnValueOnce(new Promise(resolve => (arrive = resolve)))
  const slow = records.fetchList()
  await records.create({ name: '春季' }, new OneWrite())
  // This answers the first question, but the creation has already asked a second time. Were it
  // taken, the empty list would wipe out the new record.
  arrive(answer([]))
  await slow
  await vi.waitFor(() => expect(records.list.value.map(({ name }) => name)).toEqual(['秋季', '春季']))

  // A refused list leaves the two records standing, though the opening is reported as failed.
  calls.list.mockResolvedValueOnce(answer(null, 500))
  expect([await records.openList(), records.list.value.length]).toEqual([false, 2])
})

test.each([
  ['a deletion', (records: Notes) => records.remove(2)],
  ['a tick', (records: Notes) => records.amend(2, { name: '做完了' })],
])('after %s a list that was on its way is asked for anew, by the same question', async (_, write) => {
  const { calls, records } = notes()
  // The first question never gets an answer, so the list expected below can only come from the
  // second.
  calls.list.mockReturnValueOnce(new Promise(() => {}))
  void records.fetchList({ year: 2027 }, { isKept: true })
  await write(records)
  await vi.waitFor(() => expect(records.list.value.map(({ name }) => name)).toEqual(['秋季']))
  expect(calls.list.mock.lastCall).toMatchObject([{ year: 2027 }, { isKept: true }])
})
