/*
 * Checks what is said about the next ring of single reminders, repeating tasks and habits, all
 * seen from one fixed moment. The helpers fill in what a case leaves out, so each row shows just
 * what matters to it.
 */
import { expect, test } from 'vitest'
import { normalizeHabit } from './habit'
import { habitNote, onceNote, taskNote } from './next-reminder'

const now = '2027-02-03T10:00:00' // a Wednesday
const over = '时间已过，不会再提醒'
const task = (dueDate: string, reminderTime: string, repeatType = 0, more = {}) =>
  taskNote({ dueDate, reminderTime, repeatType, ...more }, now)
const habit = (time: string, more = {}) => habitNote(time, normalizeHabit({ startDate: '2027-01-01', ...more }), now)
/**
 * These two ticks have to count as enough for the week, which moves the note from Wednesday to
 * Monday, February 8.
 */
const week = { frequency: 5, checkInDates: ['2027-02-01', '2027-02-02'] }

// The weekly task rings a day before it is due: the one due on February 4 rang today at 09:00,
// which is over, so the next is due on the 11th and rings on the 10th.
test.each([
  [onceNote('2027-02-03T10:00:00', now), over],
  [onceNote('2027-02-03T10:01:00', now), ''],
  [task('2027-02-03T10:05:00', '2027-02-03T09:55:00'), over],
  [task('2027-02-03T11:00:00', ''), ''],
  [task('2027-02-03T11:00:00', '2027-02-03T10:50:00', 1), '下次提醒：2月3日 10:50'],
  [task('2027-02-01T09:00:00', '2027-02-01T09:00:00', 1), '下次提醒：2月4日 09:00'],
  [task('2027-02-01T11:00:00', '2027-02-01T11:00:00', 1), '下次提醒：2月3日 11:00'],
  [task('2027-01-28T09:00:00', '2027-01-27T09:00:00', 2), '下次提醒：2月10日 09:00'], // a day ahead
  [task('2027-02-01T09:00:00', '2027-02-01T09:00:00', 1, { repeatEndDate: '2027-02-03' }), over],
  [habit('21:00'), '下次提醒：2月3日 21:00'],
  [habit('07:00'), '下次提醒：2月4日 07:00'],
  [habit('21:00', { checkedInToday: true }), '下次提醒：2月4日 21:00'],
  [habit('21:00', week), '下次提醒：2月8日 21:00'],
  [habit('21:00', { startDate: '2028-01-01' }), '下次提醒：2028年1月1日 21:00'],
  [habit('21:00', { endDate: '2027-02-02' }), over],
  [habit(''), ''],
  [habit('21:00', { status: 'paused' }), ''],
])('case %#: %s', (note, expected) => expect(note).toBe(expected))
