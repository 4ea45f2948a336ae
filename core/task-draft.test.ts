/*
 * Follows a sheet's draft through `taskOf` and `buildTaskPayload` to what is saved, and a saved
 * task back through `taskToScheduleItem` and `draftOf`. The day is fixed, so results don't depend
 * on the clock. Problems and the head's time text are checked on drafts alone.
 */
import { expect, test } from 'vitest'
import { taskToScheduleItem } from './agenda'
import { buildTaskPayload, normalizeTask } from './task'
import { draftOf, newDraft, problemOf, type TaskDraft, taskOf, timeTagOf, withTimeMode } from './task-draft'

const today = '2027-01-01'
/**
 * The filter 'all' leaves the date empty, so a case has a date only where it gives one.
 */
const draft = (fields: Partial<TaskDraft>) => ({ ...newDraft('all', today), title: '开会', ...fields })
const saved = (fields: Partial<TaskDraft>) => buildTaskPayload(taskOf(draft(fields), today))

// Without a date, a range falls on `today`. All-day reminders count back from nine o'clock: a lead
// of 1440 minutes gives 09:00 on 31 December. 1 January 2027 is a Friday, hence '5' for weekly.
test.each<[Partial<TaskDraft>, object]>([
  [{}, { dueDate: null, reminderTime: null, description: '', priority: 4, tags: '', repeatType: 0 }],
  [{ date: today }, { dueDate: '2027-01-01T00:00:00', reminderTime: null, description: '' }],
  [{ date: today, timeMode: 'time', time: '08:30' }, { reminderTime: '2027-01-01T08:30:00' }],
  [{ date: today, endDate: '2027-01-03' }, { endDate: '2027-01-03' }],
  [
    { timeMode: 'range', time: '09:00', endTime: '10:30', note: '带书' },
    { dueDate: '2027-01-01T09:00:00', description: '带书\n\n[TALLORA_META]{"timeMode":"range","endTime":"10:30"}' },
  ],
  [{ date: today, lead: 24 * 60 }, { reminderTime: '2026-12-31T09:00:00' }],
  [
    { date: today, lead: -1 },
    { dueDate: '2027-01-01T00:00:00', reminderTime: null },
  ],
  [
    { date: today, repeat: 'workdays' },
    { repeatType: 2, repeatDays: '1,2,3,4,5' },
  ],
  [
    { date: today, repeat: 'weekly' },
    { repeatType: 2, repeatDays: '5' },
  ],
  [
    { date: '2027-01-31', repeat: 'monthly' },
    { repeatType: 3, repeatNthDay: 31 },
  ],
])('the sheet with %j', (fields, payload) => expect(saved(fields)).toMatchObject(payload))

test('a task that is opened and saved stays as it was, but for what was changed', () => {
  const before = normalizeTask({
    id: 7,
    title: '晨会',
    description: '会议纪要\n\n[TALLORA_META]{"timeMode":"range","endTime":"10:00"}',
    dueDate: '2027-01-04T09:00:00',
    reminderTime: '2027-01-04T08:30:00',
    priority: 2,
    tags: '重要客户,工作,学习',
    repeatType: 2,
    repeatInterval: 3,
    repeatDays: '1',
    repeatNthDay: null,
  })
  // The reminder stands 30 minutes before 09:00, which is one of the options, so the draft holds a
  // lead of 30.
  const opened = draftOf(taskToScheduleItem(before, today), before)
  expect(buildTaskPayload({ ...before, ...taskOf(opened, today, before) })).toEqual(buildTaskPayload(before))
  const changed = (fields: Partial<TaskDraft>, task = before) => taskOf({ ...opened, ...fields }, today, task)
  // 工作 is the tag that the sheet shows, so the new one takes its place in the row.
  expect(changed({ category: '健康' }).tags).toEqual(['重要客户', '健康', '学习'])
  // 学习 is there already: its old place is dropped first, or it would stand twice.
  expect(changed({ category: '学习' }).tags).toEqual(['重要客户', '学习'])
  expect(changed({ category: '' }).tags).toEqual(['重要客户', '学习'])
  // Another kind of repeat doesn't inherit the interval of 3.
  expect(changed({ repeat: 'daily' })).toMatchObject({ repeatType: 1, repeatInterval: 1 })
  expect(changed({ time: '10:00' }).reminderTime).toBe('2027-01-04T09:30:00')
  expect(changed(withTimeMode(opened, 'allday', today))).toMatchObject({ timeMode: '', endTime: '' })

  // This reminder fits no option, so its lead is NaN and the old time is kept even when the task
  // moves.
  const odd = { ...before, reminderTime: '2027-01-01T20:17:00' }
  const own = draftOf(taskToScheduleItem(odd, today), odd)
  expect(taskOf({ ...own, time: '11:00' }, today, odd).reminderTime).toBe(odd.reminderTime)
})

test.each<[Partial<TaskDraft>, string | undefined]>([
  [{ title: ' ' }, '请输入标题'],
  [{ timeMode: 'time' }, '请选择开始时间'],
  [withTimeMode(draft({ time: '23:30' }), 'range', today), '结束时间需晚于开始时间'], // ends at 00:30
  [withTimeMode(draft({}), 'range', today), undefined],
])('the problem with %j', (fields, problem) => expect(problemOf(draft(fields))).toBe(problem))

test.each<[Partial<TaskDraft>, string]>([
  [{}, ''],
  [{ date: today, endDate: '2027-01-03' }, '2027年1月1日-2027年1月3日'],
  [{ date: today, timeMode: 'range', time: '09:00', endTime: '' }, '2027年1月1日 09:00-结束'],
  [{ timeMode: 'time', time: '09:00' }, '09:00'],
])('%j reads %s', (fields, text) => expect(timeTagOf(draft(fields))).toBe(text))
