/*
 * Checks the moments at which exams, repeating tasks, habits and periods remind, and what a span
 * lets through. Days and spans are passed in as text, so no result hangs on the clock. Two tests
 * also limit the time spent, on dates thousands of years apart and on a task with a hundred steps.
 */
import process from 'node:process'
import { expect, test } from 'vitest'
import { addDays } from './date'
import { dueWithin, examReminders, habitReminders, periodReminders, repeatedReminders } from './reminder'

const createTime = '2027-01-01T08:00:00'
/**
 * Cuts off year and seconds, so 2027-01-20T13:00:00 reads 01-20T13:00. The order is left as it
 * comes, so the expected texts fix that too.
 */
const times = (dues: readonly { at: string }[]) => dues.map(({ at }) => at.slice(5, 16)).join(' ')

test('an exam reminds by its own lead, also when only its day is known', () => {
  const exam = { id: 1, title: '高数', location: '教A-302', seatNumber: '12', examDate: '2027-01-20', createTime }
  const exams = [
    { ...exam, examTime: '14:00:00', reminderMinutes: 60 },
    { ...exam, examTime: null, reminderMinutes: 1440 },
    { ...exam, examDate: null, examTime: null, reminderMinutes: 60 },
  ]
  // An hour before 14:00 is 13:00. Without a time the lead counts from 09:00, so 1440 minutes give
  // 09:00 the day before; without a day there is no reminder.
  expect(times(examReminders(exams))).toBe('01-20T13:00 01-19T09:00')
  expect(examReminders(exams)[0]?.content).toBe('1月20日 14:00 · 教A-302 · 座位 12')
  const late = examReminders([{ ...exams[0]!, createTime: '2027-01-20T13:30:00' }])
  // The reminder of 13:00 lies within the span, but the exam was entered at 13:30, and what was
  // past by then stays silent.
  expect(dueWithin(late, { after: '2027-01-20T12:00:00', until: '2027-01-20T13:31:00' })).toEqual([])
})

test('a repeating task that was missed reminds again on its next day, and of several days on the last', () => {
  const monday = '2027-02-01T09:00:00'
  const subtasks = [{ title: '带伞', completed: false, reminderTime: '2027-01-31T20:00:00' }]
  const task = { id: 1, title: '跑步', dueDate: monday, reminderTime: monday, subtasks }
  const set = { reminderSetAt: monday, reminderHeardAt: monday }
  const on = (from: string, until: string, rule: object) =>
    times(repeatedReminders({ ...task, ...set, ...rule }, { after: `2027-02-${from}`, until: `2027-02-${until}` }))
  const threeTimes = { repeatType: 2, repeatDays: '1,3,5' }
  expect(on('02T08:59:00', '02T09:00:00', { repeatType: 1 })).toBe('02-02T09:00')
  expect(on('02T08:59:00', '02T09:00:00', threeTimes)).toBe('')
  // Tuesday isn't a day of this rule, but the step reminds on the evening before Wednesday the
  // 3rd.
  expect(on('02T20:00:00', '02T20:01:00', threeTimes)).toBe('02-02T20:00')
  // The 3rd, 5th and 8th fall into this week; only the last is told, with its step on the evening
  // of the 7th.
  expect(on('02T12:00:00', '09T12:00:00', threeTimes)).toBe('02-08T09:00 02-07T20:00')
  expect(on('02T08:59:00', '02T09:00:00', { repeatType: 1, repeatEndDate: monday })).toBe('')
  expect(on('02T08:59:00', '02T09:00:00', { repeatType: 0 })).toBe('')
})

test('however far its reminders lie from one another, a repeating task is reckoned in a moment', () => {
  // The step reminds about a thousand years before the task's day, so the newest day that counts
  // is the step's. The task's own 08:00 then lies far past the span, and 09:00 alone is left.
  const subtasks = [{ title: '开始', completed: false, reminderTime: '1000-01-01T09:00:00' }]
  const about = { id: 1, title: '浇花', reminderSetAt: null, reminderHeardAt: null, repeatType: 1, subtasks }
  const task = { ...about, dueDate: '2026-01-01T00:00:00', reminderTime: '2100-01-01T08:00:00' }
  const start = performance.now()
  for (let i = 0; i < 100; i++)
    expect(times(repeatedReminders(task, { after: '4000-02-02T07:00:00', until: '4000-02-02T10:00:00' }))).toBe(
      '02-02T09:00',
    )
  expect(performance.now() - start).toBeLessThan(1000)
})

test('of a repeating task each step is looked at once', () => {
  const stepOn = (_: unknown, i: number) => ({
    title: '擦窗',
    completed: false,
    reminderTime: `${addDays('2026-01-01', i * 7)}T08:00:00`,
  })
  const about = {
    id: 1,
    title: '打扫',
    reminderTime: null,
    reminderSetAt: '2027-01-30T08:00:00',
    reminderHeardAt: null,
  }
  const task = {
    ...about,
    dueDate: '2026-01-01T00:00:00',
    repeatType: 1,
    subtasks: Array.from({ length: 100 }, stepOn),
  }
  const start = process.cpuUsage()
  // The span ends at 07:30 and the task was set at 08:00 that day, so nothing can be due and no
  // step ends the search early.
  for (let i = 0; i < 50; i++)
    expect(repeatedReminders(task, { after: '2027-01-01T07:00:00', until: '2027-01-30T07:30:00' })).toEqual([])
  // cpuUsage gives microseconds of processor time, which waiting for other processes doesn't add
  // to.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(500)
})

test('a habit reminds on the days that it is for', () => {
  const habit = { id: 1, title: '早起', reminderTime: '07:00:00', startDate: '2027-01-10', endDate: '2027-01-12' }
  const on = (day: string) => times(habitReminders([habit, { ...habit, reminderTime: null }], day))
  // Both the first and the last day count.
  expect(['2027-01-09', '2027-01-10', '2027-01-12', '2027-01-13'].map(on)).toEqual([
    '',
    '01-10T07:00',
    '01-12T07:00',
    '',
  ])
})

test('a period reminds by its switches, at their time', () => {
  const prediction = { nextPredictedDate: '2027-02-01', fertileWindow: { start: '2027-01-13', end: '2027-01-19' } }
  const on = (periodStartReminder: boolean, ovulationReminder: boolean, lateReminder: boolean) => {
    const chosen = { periodStartReminder, ovulationReminder, lateReminder, reminderTime: '08:30' }
    return times(periodReminders(prediction, chosen))
  }
  // In the order of the switches: the day before the predicted one, the first fertile day, the day
  // after the predicted one.
  expect(on(true, true, true)).toBe('01-31T08:30 01-13T08:30 02-02T08:30')
  expect(on(false, true, false)).toBe('01-13T08:30')
})
