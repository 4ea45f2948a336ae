/*
 * Checks how unsent changes are laid over fetched records, and what counts as an edit. The list
 * tests hand over their changes oldest first and compare the list that comes out. They share the
 * two fetched records and a counter for change ids, on whose value no expectation rests.
 */
import { expect, test } from 'vitest'
import { isEdit, type Layer, layChanges, type QueuedChange } from './change'
import type { Fields } from './value'

const server = [
  { id: 1, title: '浇花', count: 1 },
  { id: 2, title: '买菜', count: 0 },
]
let made = 0
const change = (operation: QueuedChange['operation'], data: Fields, more: Partial<QueuedChange> = {}) =>
  ({ id: `change_${made++}`, dataType: 'goal', operation, data, status: 'pending', ...more }) as QueuedChange

/**
 * An event adds 1 to `count` here, so the count tells how many were laid over a record.
 */
const lay = (records: readonly Fields[], changes: Layer[]) =>
  layChanges(records, changes, { apply: record => ({ ...record, count: Number(record.count) + 1 }) })

test('what the user did is laid over what was fetched, newest first', () => {
  const changes = [
    change('create', { title: '写信' }, { tempId: 'temp_1' }),
    change('create', { title: '跑步' }, { tempId: 'temp_2' }),
    change('update', { id: 'temp_1', title: '寄信' }),
    change('delete', { id: 2 }),
  ]
  // The update leaves temp_1 in its place, so temp_2, made after it, stays in front.
  expect(lay(server, changes).map(({ id, title, syncState }) => [id, title, syncState])).toEqual([
    ['temp_2', '跑步', 'waiting'],
    ['temp_1', '寄信', 'waiting'],
    [1, '浇花', undefined],
  ])
})

test('an event counts by itself, and a record that the server told of stands once', () => {
  const checkIn = (id: unknown) => change('update', { id, checkIn: true }, { isEvent: true })
  const byOldId = [checkIn('temp_1'), change('update', { id: 'temp_1', title: '寄信' })]
  const changes = [change('create', { title: '写信' }, { tempId: 'temp_1' }), checkIn(1), checkIn(1), ...byOldId]
  const told = [{ id: 3, tempId: 'temp_1', title: '写信', count: 4 }, ...server]
  // The server's record 3 is found by its `tempId`: the create adds no second one, and what was
  // sent to temp_1 lands on it, 4 + 1 = 5. Both check-ins on record 1 count, 1 + 2 = 3.
  expect(lay(told, changes).map(({ id, count }) => [id, count])).toEqual([
    [3, 5],
    [1, 3],
    [2, 0],
  ])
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

const record = { title: '旧', status: 0, isPinned: false, subtasks: [{ title: '一', completed: false }] }
// `id`, `status` and `sortOrder` are passed over and booleans dropped at any depth, so a ticked
// subtask is no edit, but a renamed one is.
test.each([
  [false, { id: 5, status: 2 }],
  [false, { isPinned: true, sortOrder: 3 }],
  [false, { subtasks: [{ title: '一', completed: true }] }],
  [false, { title: '旧' }],
  [true, { subtasks: [{ title: '二', completed: false }] }],
  [true, { status: 2, title: '新' }],
])('an edit: %s, %o', (answer, changes) => expect(isEdit(record, changes)).toBe(answer))
