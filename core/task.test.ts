/*
 * Pins down how a task passes between the server's record, the cleaned form and the payload that
 * is sent back. The time range has no payload field of its own: it travels as a JSON block behind
 * the description, so splitting, cleaning and building have to agree about it. The last cases
 * follow that block through a whole round trip.
 */
import { expect, test } from 'vitest'
import { appendTaskMeta, buildTaskPayload, normalizeTask, parseEmbeddedMeta } from './task'

const marker = '[TALLORA_META]'

// Only the last marker counts, so an earlier block stays in the text. JSON that can't be parsed
// leaves the description whole, while a valid `null` is cut off and read as no fields.
test.each([
  ['two blocks', `milk ${marker}{}\n\n${marker} {"endTime":"18:00"}`, [`milk ${marker}{}`, { endTime: '18:00' }]],
  ['a damaged block', `a ${marker}{`, [`a ${marker}{`, {}]],
  ['null for a block', `a ${marker}null`, ['a', {}]],
])('a description with %s', (_what, description, [content, meta]) =>
  expect(parseEmbeddedMeta(description)).toEqual({ content, meta }),
)

test('a task is cleaned once: cleaning it again changes nothing', () => {
  const task = normalizeTask({
    own: 'kept',
    description: `会议\n\n${marker}{"timeMode":"range","endTime":"11:00"}`,
    status: '2',
    dueDate: [2026, 1, 5, 9, 30],
    repeatDays: '1, 3,,5',
    tags: '工作,',
    createdAt: '2026-01-01 08:00:00',
    subtasks: [{ title: 'a' }],
  })
  // The status '2' becomes a number before it is compared, which makes `completed` true.
  // `monthDay` is 1 by default, as the record has neither of its two names.
  expect(task).toMatchObject({
    own: 'kept',
    description: '会议',
    timeMode: 'range',
    endTime: '11:00',
    completed: true,
    dueDate: '2026-01-05T09:30:00',
    reminderTime: '',
    repeatInterval: 1,
    repeatDays: '1,3,5',
    repeatWeekdays: [1, 3, 5],
    monthDay: 1,
    tags: ['工作'],
    createTime: '2026-01-01T08:00:00',
    subtasks: [{ title: 'a', completed: false, reminderTime: '' }],
  })
  // The first pass took the block out of the description, so the second finds none and reads the
  // range from the task's own fields.
  expect(normalizeTask(task)).toEqual({ ...task, embeddedMeta: {} })
  // A day that is no number stays in the text but counts as 0 in the list.
  expect(normalizeTask({ repeatDays: 'mon' })).toMatchObject({ repeatDays: 'mon', repeatWeekdays: [0] })
})

test('a task with a title alone has all its fields', () => {
  // There is no `subtasks` key, since one is added only for an array.
  expect(buildTaskPayload({ title: ' 买菜 ' })).toEqual({
    title: '买菜',
    description: '',
    priority: 1,
    status: 0,
    dueDate: null,
    endDate: null,
    reminderTime: null,
    reminderLead: null,
    tags: '',
    parentId: 0,
    repeatType: 0,
    repeatEndDate: null,
    repeatInterval: 1,
    repeatDays: '',
    repeatNthDay: null,
    sortOrder: 0,
    familyId: null,
    teamId: null,
    assigneeId: null,
  })
})

// An interval of 0 falls through `||` to 1, yet weekday 0 survives: [0, '3', 'x'] loses only 'x'.
test.each([
  [
    buildTaskPayload({ title: 'a', id: 5, priority: 'low', repeatInterval: 0 }),
    { id: 5, priority: 1, repeatInterval: 1 },
  ],
  [buildTaskPayload({ title: 'a', tags: ['工作', '', '学习'], priority: '3' }), { tags: '工作,学习', priority: 3 }],
  [buildTaskPayload({ title: 'a', tags: 'a,b', repeatWeekdays: [0, '3', 'x'] }), { tags: 'a,b', repeatDays: '0,3' }],
  [
    buildTaskPayload({ title: 'a', dueDate: '2025-03-01', reminderTime: '2025-03-01 08:30', repeatEndDate: 'x' }),
    { dueDate: '2025-03-01T00:00:00', reminderTime: '2025-03-01T08:30:00', repeatEndDate: null },
  ],
])('task payload %#', (payload, expected) => expect(payload).toMatchObject(expected))

test('the time range of a task stands at the end of its description, once', () => {
  const range = { timeMode: 'range', endTime: '11:00' }
  const description = '买牛奶\n\n[TALLORA_META]{"timeMode":"range","endTime":"11:00"}'
  expect(appendTaskMeta('买牛奶 ', range)).toBe(description)
  // The old block is cut off before the new one is written; a missing end time leaves no key in
  // the JSON.
  expect(appendTaskMeta(description, { timeMode: 'time' })).toBe('买牛奶\n\n[TALLORA_META]{"timeMode":"time"}')
  expect(appendTaskMeta('', range)).toBe('[TALLORA_META]{"timeMode":"range","endTime":"11:00"}')
  expect(appendTaskMeta(description, { timeMode: '', endTime: '' })).toBe('买牛奶')
})

test('any save of a task keeps its time range, until both fields are emptied', () => {
  const description = '买牛奶\n\n[TALLORA_META]{"timeMode":"range","endTime":"11:00"}'
  const task = normalizeTask({ id: 1, title: 'a', description })
  const postponed = buildTaskPayload({ ...task, dueDate: '2026-01-02' })
  expect(postponed.description).toBe(description)
  // The block in the payload's description wins over the `timeMode` still on `task`.
  expect(normalizeTask({ ...task, ...postponed })).toMatchObject({ description: '买牛奶', timeMode: 'range' })
  expect(buildTaskPayload({ ...task, timeMode: '', endTime: '' }).description).toBe('买牛奶')
})
