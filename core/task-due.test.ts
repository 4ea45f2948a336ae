/*
 * Checks what becomes of a task's other times when its due time moves: the end, the last day, the
 * reminder and those of its steps. `dueOn` is given a day and `dueAt` a full time; both return
 * only the fields to change, which `withSteps` completes with the steps. The rest covers how a due
 * time reads, and on which days a task is listed or counted.
 */
import { expect, test } from 'vitest'
import { normalizeTask, type Task } from './task'
import { dueAt, dueDayOf, dueOn, isForToday, openOnDays, spanTextOf, timeOrDayOf, withSteps } from './task-due'
import type { Draft } from './value'

/**
 * Lasts 90 minutes, with a reminder exactly one day ahead; the expected values below follow from
 * these two distances.
 */
const meeting = normalizeTask({
  dueDate: '2027-01-30T15:00:00',
  timeMode: 'range',
  endTime: '16:30',
  reminderTime: '2027-01-29T15:00:00',
})

test('reminder and end keep their distance to a new due time', () => {
  expect(dueOn(meeting, '2027-02-01')).toMatchObject({
    dueDate: '2027-02-01T15:00:00',
    reminderTime: '2027-01-31T15:00:00',
  })
  expect(dueAt(meeting, '2027-01-30T09:00:00')).toMatchObject({
    endTime: '10:30',
    reminderTime: '2027-01-29T09:00:00',
  })
  // 90 minutes from 23:00 would end at 00:30, past midnight, so the end stops at the day's last
  // minute.
  expect(dueAt(meeting, '2027-01-30T23:00:00')).toMatchObject({ endTime: '23:59' })
  expect(dueOn(meeting, '')).toEqual({ dueDate: '', endDate: '', timeMode: '', endTime: '', reminderTime: '' })
  const undated = normalizeTask({ reminderTime: '2027-01-05T08:00:00' })
  // Without an old due time there is no distance to keep, so the change leaves the reminder out.
  expect(dueOn(undated, '2027-01-02')).toEqual({ dueDate: '2027-01-02T00:00:00' })
})

test('the reminders of steps move with their task, whoever moves it, but for those that were set anew', () => {
  // An empty time stays empty, which makes a step without a reminder.
  const step = (title: string, time: string) => ({
    id: title,
    title,
    completed: false,
    reminderTime: time && `2027-01-${time}:00`,
  })
  const subtasks = [step('带电脑', '30T14:00'), step('订房间', '29T09:00'), step('写提纲', '')]
  const task = { ...meeting, subtasks }
  const moved = [step('带电脑', '31T14:00'), step('订房间', '30T09:00'), step('写提纲', '')]
  expect(withSteps(task, { dueDate: '2027-01-31T15:00:00' })).toMatchObject({ subtasks: moved })
  const byDay: Draft<Task> = dueOn(task, '2027-01-31')
  expect(withSteps(task, byDay).subtasks).toMatchObject([moved[0], moved[1], { title: '写提纲' }])
  // The first step brings a new reminder, which must stand. The second has only a new title and
  // still its old reminder, so that one moves a day along.
  const anew = [step('带电脑', '31T12:00'), { ...subtasks[1]!, title: '订大房间' }]
  const change = withSteps(task, { dueDate: '2027-01-31T15:00:00', subtasks: anew })
  expect(change.subtasks).toMatchObject([anew[0], { ...moved[1], title: '订大房间' }])
  // A change that leaves the due time alone gets no steps added.
  expect(withSteps(task, { title: '例会' })).toEqual({ title: '例会' })
})

test('several days move together, and are due today on each of them', () => {
  const trip = normalizeTask({ dueDate: '2027-01-30T00:00:00', endDate: '2027-02-01' })
  expect(dueAt(trip, '2027-02-03T00:00:00')).toEqual({ dueDate: '2027-02-03T00:00:00', endDate: '2027-02-05' })
  expect(dueOn(trip, '2027-02-03')).toMatchObject({ dueDate: '2027-02-03T00:00:00', endDate: '2027-02-05' })
  const days = ['2027-01-29', '2027-01-30', '2027-01-31', '2027-02-01', '2027-02-02']
  // Before the trip its first day counts, during it the current day, and afterwards its last day.
  expect(days.map(today => dueDayOf(trip, today))).toEqual([days[1], days[1], days[2], days[3], days[3]])
})

test('to move one date of a series leaves the others where they are', () => {
  // 1 February 2027 is a Monday. The change has to name that weekday, or the series would follow
  // the moved date to Tuesday.
  const monday = normalizeTask({ dueDate: '2027-02-01T09:00:00', repeatType: 2 })
  expect(dueOn(monday, '2027-02-02')).toMatchObject({ repeatType: 2, repeatDays: '1' })
})

test.each([
  [{ dueDate: '2027-01-30T15:00:00' }, '2027-01-30 15:00'],
  [{ dueDate: '2027-01-30T00:00:00' }, '2027-01-30'],
  [{ dueDate: '2027-01-30T00:00:00', timeMode: 'time' }, '2027-01-30 00:00'],
  [{ dueDate: '2027-01-30T15:00:00', timeMode: 'range', endTime: '16:30' }, '2027-01-30 15:00-16:30'],
  [{ dueDate: '2027-01-30T00:00:00', endDate: '2027-02-01' }, '2027-01-30 至 2027-02-01'],
  [{}, ''],
])('%o is due', (task, text) => expect(spanTextOf(normalizeTask(task))).toBe(text))

test('what is late stands in the list of today until it is done', () => {
  const trip = normalizeTask({ dueDate: '2027-01-28T00:00:00', endDate: '2027-01-31' })
  const tasks = [meeting, { ...meeting, completed: true }, trip, normalizeTask({})]
  // On 30 January the finished meeting is still listed, as that is its own day; by 1 February only
  // the open one is left. The trip counts as late from its last day, hence 昨天.
  const listed = (today: string) => tasks.filter(task => isForToday(task, today)).map(task => timeOrDayOf(task, today))
  expect(['2027-01-29', '2027-01-30', '2027-02-01'].map(listed)).toEqual([
    [''],
    ['15:00', '15:00', ''],
    ['2天前', '昨天'],
  ])
})

test('what is open is counted for each of the coming days', () => {
  const records = [
    { dueDate: '2027-01-30T15:00:00', status: 0 },
    { dueDate: '2027-01-30T15:00:00', status: 2 },
    { dueDate: '2027-01-28T00:00:00', endDate: '2027-01-31', status: 1 },
    { dueDate: '2027-01-28T00:00:00', endDate: null, status: 0 },
    { dueDate: '2027-02-20T00:00:00', status: 0 },
    { dueDate: null, status: 0 },
  ]
  // The trip counts on 29, 30 and 31 January, joined on the 30th by the open meeting; status 2
  // isn't counted. Nor is the task that was due on the 28th alone, and 20 February lies beyond the
  // fourteen days.
  const counts = Object.values(openOnDays(records, '2027-01-29'))
  expect(counts).toEqual([1, 2, 1, ...Array(11).fill(0)])
})
