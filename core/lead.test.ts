/*
 * Checks how `keptReminder` settles the lead and the moment of a reminder. A row holds the record
 * now, the one before if there was one, and the pair expected.
 */
import { expect, test } from 'vitest'
import { keptReminder } from './lead'

const [day, at] = ['2027-03-01T09:00:00', '2027-03-01T08:30:00']
const kept = (dueDate: string | null, reminderTime: string | null = null, reminderLead: number | null = null) => ({
  dueDate,
  reminderTime,
  reminderLead,
})

// When the day moves and no lead is stored, the old record gives it: 09:00 less 08:30 is 30
// minutes, taken off the new 09:00. A day at midnight counts from 09:00 and so gives 08:30 too.
test.each([
  ['told by its moment alone', kept(day, at), undefined, at, 30],
  ['told by its lead', kept(day, null, 60), undefined, '2027-03-01T08:00:00', 60],
  ['the day moves', kept('2027-03-05T09:00:00', at, 30), kept(day, at, 30), '2027-03-05T08:30:00', 30],
  [
    'the day of one that has no lead yet moves',
    kept('2027-03-05T09:00:00', at),
    kept(day, at),
    '2027-03-05T08:30:00',
    30,
  ],
  [
    'a day without a time reminds in the morning',
    kept('2027-03-05T00:00:00', at, 30),
    kept(day, at, 30),
    '2027-03-05T08:30:00',
    30,
  ],
  ['it is taken away', kept(day, at), kept(day, at, 30), null, null],
  ['without a day its moment stays', kept(null, at, 30), kept(day, at, 30), at, null],
  ['a day is set', kept(day, at), kept(null, at), at, 30],
])('a reminder: %s', (_, now, before, reminderTime, reminderLead) => {
  expect(keptReminder(now, before)).toEqual({ reminderTime, reminderLead })
})
