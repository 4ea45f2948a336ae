import { expect, test } from 'vitest'
import { layChanges, type QueuedChange } from './change'
import type { Fields, Id } from './value'

const server = [
  { id: 1, title: '浇花', count: 1 },
  { id: 2, title: '买菜', count: 0 },
]
let made = 0
const change = (operation: QueuedChange['operation'], data: Fields, more: Partial<QueuedChange> = {}) =>
  ({ id: `change_${made++}`, dataType: 'goal', operation, data, status: 'pending', ...more }) as QueuedChange

const lay = (records: Fields[], changes: QueuedChange[], ids: Record<string, Id> = {}) =>
  layChanges(records, {
    changes,
    realId: id => ids[id] ?? id,
    apply: (record, { data }) =>
      data.checkIn ? { ...record, count: Number(record.count) + 1 } : { ...record, ...data },
  })

test('what the user did is laid over what was fetched, newest first', () => {
  const changes = [
    change('create', { title: '写信' }, { tempId: 'temp_1' }),
    change('create', { title: '跑步' }, { tempId: 'temp_2' }),
    change('update', { id: 'temp_1', title: '寄信' }),
    change('delete', { id: 2 }),
  ]
  expect(lay(server, changes).map(({ id, title, syncState }) => [id, title, syncState])).toEqual([
    ['temp_2', '跑步', 'waiting'],
    ['temp_1', '寄信', 'waiting'],
    [1, '浇花', undefined],
  ])
})

test('laid over a list that shows the changes already, nothing counts twice', () => {
  const changes = [
    change('create', { title: '写信', count: 0 }, { tempId: 'temp_1' }),
    change('update', { id: 'temp_1', checkIn: true }),
    change('update', { id: 1, checkIn: true }),
  ]
  const shown = lay(server, changes)
  const again = lay(shown, [...changes, change('update', { id: 1, checkIn: true })])
  expect(again.map(({ id, count }) => [id, count])).toEqual([
    ['temp_1', 1],
    [1, 3],
    [2, 0],
  ])
})

test('once sent, a kept record goes by its real id; one that nobody knows is gone', () => {
  const kept = [{ id: 'temp_1' }, { id: 'temp_9' }, ...server]
  expect(lay(kept, [], { temp_1: 3 }).map(({ id }) => id)).toEqual([3, 1, 2])
})

test('refusals are shown, and a record that could not be deleted is there', () => {
  const error = { message: '标题重复', shouldRetry: false }
  const refused = { status: 'failed', error } as const
  const changes = [change('update', { id: 1, title: '新' }, refused), change('delete', { id: 2 }, refused)]
  expect(lay(server, changes)).toMatchObject([
    { id: 1, title: '新', syncState: 'refused', syncError: '标题重复' },
    { id: 2, title: '买菜', syncState: 'refused' },
  ])
})
