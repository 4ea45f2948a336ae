import { expect, test } from 'vitest'
import { normalizeTask } from './task'
import { dueTextOf, movedTo, movedToDay } from './task-due'

const meeting = normalizeTask({
  dueDate: '2027-01-30T15:00:00',
  timeMode: 'range',
  endTime: '16:30',
  reminderTime: '2027-01-29T15:00:00',
})

test('reminder and end keep their distance to a new due time', () => {
  expect(movedToDay(meeting, '2027-02-01')).toEqual({
    dueDate: '2027-02-01T15:00:00',
    endTime: '16:30',
    reminderTime: '2027-01-31T15:00:00',
  })
  expect(movedTo(meeting, '2027-01-30T09:00:00')).toMatchObject({
    endTime: '10:30',
    reminderTime: '2027-01-29T09:00:00',
  })
  expect(movedTo(meeting, '2027-01-30T23:00:00')).toMatchObject({ endTime: '23:59' })
  expect(movedToDay(meeting, '')).toEqual({ dueDate: '', timeMode: '', endTime: '', reminderTime: '' })
  const undated = normalizeTask({ reminderTime: '2027-01-05T08:00:00' })
  expect(movedToDay(undated, '2027-01-02')).toEqual({ dueDate: '2027-01-02T00:00:00' })
})

test.each([
  [{ dueDate: '2027-01-30T15:00:00' }, '2027-01-30 15:00'],
  [{ dueDate: '2027-01-30T00:00:00' }, '2027-01-30'],
  [{ dueDate: '2027-01-30T00:00:00', timeMode: 'time' }, '2027-01-30 00:00'],
  [{}, ''],
])('%o is due', (task, text) => expect(dueTextOf(normalizeTask(task))).toBe(text))
