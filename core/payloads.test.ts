import { expect, test, vi } from 'vitest'
import { buildAccountPayload } from './account'
import { buildCountdownPayload } from './countdown'
import { buildCoursePayload } from './course'
import { buildDiaryPayload } from './diary'
import { buildGoalPayload } from './goal'
import { buildMemoPayload } from './memo'
import { buildPeriodPayload } from './period'
import { appendTaskMeta, buildTaskPayload, normalizeTask } from './task'

// the table below is built before the first test runs
vi.spyOn(console, 'error').mockReturnValue()
vi.spyOn(console, 'warn').mockReturnValue()

test('a task with a title alone has all its fields', () => {
  expect(buildTaskPayload({ title: ' 买菜 ' })).toEqual({
    title: '买菜',
    description: '',
    priority: 1,
    status: 0,
    dueDate: null,
    reminderTime: null,
    tags: '',
    parentId: 0,
    repeatType: 0,
    repeatEndDate: null,
    repeatInterval: 1,
    repeatDays: '',
    repeatNthDay: null,
    sortOrder: 0,
  })
})

test.each([
  [buildTaskPayload({ id: 5, priority: 'low', repeatInterval: 0 }), { id: 5, priority: 1, repeatInterval: 1 }],
  [buildTaskPayload({ tags: ['工作', '', '学习'], priority: '3' }), { tags: '工作,学习', priority: 3 }],
  [buildTaskPayload({ tags: 'a,b', repeatWeekdays: [0, '3', 'x'] }), { tags: 'a,b', repeatDays: '0,3' }],
  [
    buildTaskPayload({ dueDate: '2025-03-01', reminderTime: '2025-03-01 08:30', repeatEndDate: 'x' }),
    { dueDate: '2025-03-01T00:00:00', reminderTime: '2025-03-01T08:30:00', repeatEndDate: null },
  ],

  [buildMemoPayload({ title: ' a ', tags: [' x ', ''] }), { title: 'a', color: '#FEF3C7', tags: 'x', isPinned: false }],

  [buildCountdownPayload({ isRepeating: true, gradient: '#43e97b 0%' }), { type: 1, isRepeat: true, targetDate: '' }],
  [buildCountdownPayload({ gradient: 'linear-gradient(#43e97b, #38f9d7)' }), { backgroundColor: '#43e97b' }],

  [buildGoalPayload({ targetCount: '30', status: 1 }), { targetValue: 30, currentValue: 0, unit: '次', status: 1 }],

  [
    buildCoursePayload({ name: '高数', dayOfWeek: 7, startTime: '08:00', location: 'A1' }),
    { courseName: '高数', weekDay: 7, startTime: '08:00:00', endTime: '', classroom: 'A1', color: '#3B82F6' },
  ],

  [
    buildAccountPayload({ type: 'income', amount: 'x', walletId: '', tags: ['a', 'b'] }),
    { type: 2, amount: 0, walletId: null, categoryId: null, accountDate: '', tags: 'a,b' },
  ],
  [buildAccountPayload({ type: 'income', typeValue: 1 }), { type: 1 }],
  [buildAccountPayload({ type: 2 }), { type: 2 }],

  [
    buildPeriodPayload({ startDate: '2024-03-01', endDate: '2024-03-05', symptoms: ['痛经', 3], flow: '量多' }),
    { duration: 5, cycle: 28, symptoms: '{"symptoms":["痛经"],"flow":"量多"}', intensity: 3, mood: 2 },
  ],
  [
    buildPeriodPayload({
      startDate: '2024-03-05',
      endDate: '2024-03-01',
      mood: 'Anxious',
      intensity: '1',
      flow: '量中',
    }),
    { duration: 1, mood: 5, intensity: 1 },
  ],
  [
    buildPeriodPayload({ symptoms: '{"symptoms":["头痛"],"flow":"量少","mood":"7"}', duration: 4, note: 'n' }),
    { endDate: null, duration: 4, symptoms: '{"symptoms":["头痛"],"flow":"量少"}', mood: 7, remark: 'n', notes: 'n' },
  ],
  [buildPeriodPayload({ symptoms: '痛经', flow: '?' }), { symptoms: '{"symptoms":[],"flow":"?"}', intensity: 2 }],

  [
    buildDiaryPayload({ content: ` ${'字'.repeat(30)}`, mood: '4.7', weather: '晴', images: ['a', 'b'] }),
    { title: '字'.repeat(18), mood: 4, weather: 1, imageUrls: 'a,b', audioUrl: '' },
  ],
  [buildDiaryPayload({ mood: 0, voiceMemos: [{ path: '/a.mp3' }, {}] }), { mood: 3, title: '', audioUrl: '/a.mp3' }],
])('payload %#', (payload, expected) => {
  expect(payload).toMatchObject(expected)
})

test('the time range of a task stands at the end of its description, once', () => {
  const range = { timeMode: 'range', endTime: '11:00' }
  const written = '买牛奶\n\n[TALLORA_META]{"timeMode":"range","endTime":"11:00"}'
  expect(appendTaskMeta('买牛奶 ', range)).toBe(written)
  expect(appendTaskMeta(written, { timeMode: 'time' })).toBe('买牛奶\n\n[TALLORA_META]{"timeMode":"time"}')
  expect(appendTaskMeta('', range)).toBe('[TALLORA_META]{"timeMode":"range","endTime":"11:00"}')
  expect(appendTaskMeta(written, { timeMode: '', endTime: '' })).toBe('买牛奶')
})

test('any save of a task keeps its time range, until both fields are emptied', () => {
  const description = '买牛奶\n\n[TALLORA_META]{"timeMode":"range","endTime":"11:00"}'
  const task = normalizeTask({ id: 1, title: 'a', description })
  const postponed = buildTaskPayload({ ...task, dueDate: '2026-01-02' })
  expect(postponed.description).toBe(description)
  expect(normalizeTask({ ...task, ...postponed })).toMatchObject({ description: '买牛奶', timeMode: 'range' })
  expect(buildTaskPayload({ ...task, timeMode: '', endTime: '' }).description).toBe('买牛奶')
})
